/**
 * "Improve once": Codex works unattended on a copy of a project, a detached worktree, and the result is checked. The
 * person's checkout only gains a receipt. The worktree stays, as the candidate to review or as evidence.
 */
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import type { LocalCodexImproveResult, Project } from '../../../../types'
import { messageOf } from '../../../base/errors'
import { pathExistsAsync } from '../../../base/files/fileProbes'
import { finiteNumber } from '../../../base/json/fields'
import type { Git, GitResult } from '../../../base/process/git'
import type { ProcessCapture, RunProcessCapture } from '../../../base/process/runProcessCapture'
import { mkdir, writeFile } from '../../../projects/ownFiles'
import { folderOf } from '../../../projects/projectPaths'
import { runsFolder } from '../../../projects/runsFolder'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../../../security/folderTrust/folderTrust'
import type { EngineForOneRun } from '../../engines'
import { localCodexImprovePreflight, parseGitStatus, pathsOf } from './gitStatus'
import {
  type Check,
  compactLocalCodexImproveReceipt,
  type ImproveReceipt,
  newestReceiptIn,
  type Tails,
  writeLocalCodexImproveReceipt,
} from './receipt'

const LISTED_FILES = 80
const TAIL_LENGTH = 40_000
const GATE = ['run', 'self:improve:gate', '--if-present']
const STATUS = ['status', '--short', '--untracked-files=all']
const UNATTENDED = { isTied: true, forceKillAfterMs: 3000 }
const PASSED = { ok: true, status: 0, stdout: '', stderr: '', error: '', timedOut: false, durationMs: 1 }

export interface ImprovementRunsNeeds {
  env: NodeJS.ProcessEnv
  runGit: Git['runGit']
  runProcessCapture: RunProcessCapture
  projects: {
    safeProjectPathAsync(path: unknown): Promise<string | null>
    readProjectsAsync(): Promise<Project[]>
  }
  codex: EngineForOneRun & { resolveModel(wanted: unknown): Promise<string> }
  /** The project's own gate runs as well, so a refusal counts whatever it was about. */
  mayTeamWork: FolderTrust['mayTeamWork']
}

type Outcome = Pick<ImproveReceipt, 'status' | 'error'>

export type ImprovementRuns = ReturnType<typeof createImprovementRuns>

export function createImprovementRuns({
  env,
  runGit,
  runProcessCapture,
  projects,
  codex,
  mayTeamWork,
}: ImprovementRunsNeeds) {
  /** Every failed step becomes a receipt. It rejects only when that can't be written. */
  async function runLocalCodexImprovementOnce(named: unknown): Promise<LocalCodexImproveResult> {
    const projectPath = await projects.safeProjectPathAsync(named)
    if (!projectPath)
      return {
        ok: false,
        status: 'blocked',
        error: 'Select a saved local project before running Improve once.',
      }

    if (!(await mayTeamWork(projectPath))) return { ok: false, status: 'blocked', error: TEAM_NOT_TRUSTED }

    const startedAt = new Date()
    const receipt = startReceipt(env, projectPath, startedAt)
    const outcome = await improve(receipt).catch(
      (error): Outcome => ({ status: 'error', error: messageOf(error) }),
    )
    const ok = outcome.status === 'candidate_ready'
    return compactLocalCodexImproveReceipt(
      await writeLocalCodexImproveReceipt({
        ...receipt,
        ...outcome,
        ok,
        decision: ok ? 'review_candidate' : 'hold',
        durationMs: Date.now() - startedAt.getTime(),
      }),
    )
  }

  /** Each step notes in the receipt what it has found, so that a run that breaks off tells how far it came. */
  async function improve(receipt: ImproveReceipt): Promise<Outcome> {
    const obstacle = await cutWorktree(receipt)
    if (obstacle) return { status: 'blocked', error: obstacle }
    const run = await (env.TARQUEN_FAKE_LOCAL_CODEX_IMPROVE === '1' ? runFake : runCodex)(receipt)
    const { ok, status, durationMs, timedOut, error } = run
    receipt.codex = { ok, status, durationMs, timedOut, ...tailsOf(run), error }
    return judge(receipt, run)
  }

  /** Answers what stood in the way, if anything did. */
  async function cutWorktree(receipt: ImproveReceipt): Promise<string | undefined> {
    const top = await runGit(receipt.projectPath, ['rev-parse', '--show-toplevel'], { timeoutMs: 5000 })
    if (!top.ok) return top.stderr || top.error || 'Project is not a git repository.'
    const root = resolve(top.stdout)
    receipt.projectPath = root

    receipt.preflight = await localCodexImprovePreflight(runGit, root)
    const { reason, sourceHead = '' } = receipt.preflight
    if (reason) return reason
    receipt.worktreeSource = sourceHead

    const folder = await mkdtemp(join(tmpdir(), 'tarquen-local-codex-improve-'))
    const worktree = join(folder, basename(root) || 'worktree')
    const added = await runGit(root, ['worktree', 'add', '--detach', worktree, sourceHead], {
      timeoutMs: 30_000,
    })
    if (!added.ok) return added.stderr || added.error || 'Could not create isolated git worktree.'
    receipt.worktreePath = worktree

    const head = await runGit(worktree, ['rev-parse', 'HEAD'], { timeoutMs: 5000 })
    receipt.candidateHead = head.stdout
    receipt.candidateHeadShort = head.stdout.slice(0, 12)
    if (head.stdout !== sourceHead)
      return head.stderr || head.error || 'Improve worktree did not match audited source HEAD.'
  }

  async function runCodex(receipt: ImproveReceipt): Promise<ProcessCapture> {
    receipt.model = await codex.resolveModel(env.TARQUEN_LOCAL_CODEX_IMPROVE_MODEL)
    receipt.reasoningEffort = env.TARQUEN_LOCAL_CODEX_IMPROVE_REASONING || 'medium'
    const { model, reasoningEffort, worktreePath, projectPath } = receipt
    const args = [
      // Behind `exec`, Codex refuses this option.
      ...['-a', 'never'],
      ...['exec', '--ephemeral', '--json', '-m', model, '-c', `model_reasoning_effort="${reasoningEffort}"`],
      ...['-s', 'workspace-write', '-C', worktreePath, '-'],
    ]
    return runProcessCapture(await codex.find(), args, {
      ...UNATTENDED,
      cwd: worktreePath,
      env: await codex.env(),
      input: localCodexImprovePrompt(projectPath),
      timeoutMs: limitOf(env.TARQUEN_LOCAL_CODEX_IMPROVE_TIMEOUT_MS, 600_000),
    })
  }

  async function runGate(worktree: string): Promise<ProcessCapture> {
    // Without this file npm fails, or runs the script of a folder further up.
    if (!(await pathExistsAsync(join(worktree, 'package.json')))) return PASSED
    const timeoutMs = limitOf(env.TARQUEN_LOCAL_CODEX_VERIFY_TIMEOUT_MS, 120_000)
    return runProcessCapture('npm', GATE, { ...UNATTENDED, cwd: worktree, timeoutMs })
  }

  async function judge(receipt: ImproveReceipt, run: ProcessCapture): Promise<Outcome> {
    const { worktreePath } = receipt
    const diff = await runGit(worktreePath, ['diff', '--check'], { timeoutMs: 30_000 })
    receipt.diffCheck = checkOf(diff)
    const gate = await runGate(worktreePath)
    receipt.verifier = { ...checkOf(gate), command: `npm ${GATE.join(' ')}` }
    const status = await runGit(worktreePath, [...STATUS, '-z'], { timeoutMs: 10_000 })
    receipt.statusCheck = {
      ...checkOf({ ...status, stdout: status.stdout.replaceAll('\0', '\n') }),
      command: `git ${STATUS.join(' ')}`,
      error: status.error ?? '',
    }

    const changes = parseGitStatus(status.stdout)
    const reviewable = changes.filter(change => !change.isGenerated)
    const generated = changes.filter(change => change.isGenerated)
    receipt.filesChanged = pathsOf(changes, LISTED_FILES)
    receipt.reviewableFilesChanged = pathsOf(reviewable, LISTED_FILES)
    receipt.generatedStateFilesChanged = pathsOf(generated, LISTED_FILES)

    if (!status.ok)
      return {
        status: 'failed',
        error: status.error || status.stderr || 'Could not inspect candidate changes.',
      }
    const failed = [run, diff, gate].find(step => !step.ok)
    if (failed)
      return {
        status: 'failed',
        error: failed.error || failed.stderr.trim() || 'Local Codex improvement tick failed.',
      }
    if (reviewable.length > 0) return { status: 'candidate_ready', error: '' }
    const produced = changes.length > 0 ? 'only generated Nuvro state changes' : 'no candidate changes'
    return { status: 'no_change', error: `Local Codex improvement tick produced ${produced}.` }
  }

  return {
    runLocalCodexImprovementOnce,

    async loadLatestLocalCodexImproveReceipt(): Promise<LocalCodexImproveResult | null> {
      const local = (await projects.readProjectsAsync()).filter(({ kind }) => kind !== 'cloud')
      const folders = [...local, { path: env.TARQUEN_CWD }].flatMap(place => folderOf(place) ?? [])
      return newestReceiptIn([...new Set(folders)])
    },
  }
}

const startReceipt = (env: NodeJS.ProcessEnv, projectPath: string, startedAt: Date): ImproveReceipt => ({
  schema: 'tarquen.local_codex_improve.v1',
  ok: false,
  status: 'started',
  decision: 'hold',
  projectPath,
  worktreePath: '',
  worktreeSource: '',
  candidateHead: '',
  candidateHeadShort: '',
  model: env.TARQUEN_LOCAL_CODEX_IMPROVE_MODEL || 'local-codex',
  reasoningEffort: env.TARQUEN_LOCAL_CODEX_IMPROVE_REASONING || 'local-profile',
  createdAt: startedAt.toISOString(),
  verifier: null,
  filesChanged: [],
  reviewableFilesChanged: [],
  generatedStateFilesChanged: [],
  error: '',
})

/** For the self-tests: leaves one file to review. */
async function runFake(receipt: ImproveReceipt): Promise<ProcessCapture> {
  receipt.model = 'fake-local-codex'
  receipt.reasoningEffort = 'fake'
  const folder = runsFolder(receipt.worktreePath)
  await mkdir(folder, { recursive: true })
  await writeFile(
    join(folder, 'local-codex-improve-fake-proof.txt'),
    `fake improve tick ${receipt.createdAt}\n`,
  )
  return { ...PASSED, stdout: 'FAKE_LOCAL_CODEX_IMPROVE_OK' }
}

const localCodexImprovePrompt = (root: string): string =>
  [
    'Make one small, safe improvement to this project, and nothing else.',
    `You work in a copy of ${root}. Change only files of the copy, your working folder.`,
    'Read its instructions for agents first. Prefer a real fault, or a missing test of something that matters.',
    'Nobody can answer a question. Do not commit, stage or push: leave your change in the files.',
    'Leave nuvro/status/ and nuvro/team/ alone. If you find nothing worth changing, change nothing.',
  ].join('\n')

const tailsOf = ({ stdout, stderr }: ProcessCapture | GitResult): Tails => ({
  stdoutTail: stdout.slice(-TAIL_LENGTH),
  stderrTail: stderr.slice(-TAIL_LENGTH),
})

const checkOf = (run: ProcessCapture | GitResult): Check => ({
  status: run.ok ? 'passed' : 'failed',
  ...tailsOf(run),
})

const limitOf = (setting: string | undefined, usualMs: number): number =>
  Math.max(0, finiteNumber(setting) ?? 0) || usualMs
