/** Merges a lane's pull requests into a temporary worktree and runs the backend's quick checks on the changes. */
import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { present } from '../../packet/wording'
import type { Programs } from '../frame/programs'
import {
  CLEAN,
  extractConflictFiles,
  FAILED,
  movedMasterBlocker,
  namingConflicts,
  newTrial,
  type Trial,
} from './trial'

export interface LocalIntegration {
  root: string
  backendRoot: string
  worktreePath: string
  prs: readonly number[]
  target: string
  /** A target named by a person is used even if master has moved. */
  isTargetGiven: boolean
}

interface Check {
  label: string
  words: string[]
  /** Undefined checks all changes; an empty list means that there is nothing to check. */
  files?: string[]
  timeoutMs: number
  blocker: string
  /** Another exit status that counts as success. */
  passesWith?: number
}

const [QUICK_MS, SLOW_MS, TESTS_MS] = [60_000, 180_000, 300_000]

/**
 * Git refuses a second merge until the first is committed. The commits are deleted with the worktree, so they need none
 * of the person's hooks, name or key.
 */
const MERGE = [
  'git',
  ...['core.hooksPath=/dev/null', 'user.name=Nuvro', 'user.email=nuvro@localhost'].flatMap(setting => [
    '-c',
    setting,
  ]),
  ...['merge', '--no-ff', '--no-edit', '--no-gpg-sign'],
]

/** Only parses: loading would also refuse valid files, such as those with an alias or a date. */
const PARSE_YAML = 'require "yaml"; ARGV.each { |file| YAML.parse_file(file) }'

/** Pytest's exit status if the changed files contain helpers but no test. */
const NO_TESTS_COLLECTED = 5

/** Ends with the first failing command. */
export async function localCommands(
  command: Programs['command'],
  integration: LocalIntegration,
): Promise<Trial> {
  const { root, backendRoot, worktreePath, prs, target, isTargetGiven } = integration
  const trial = newTrial({ worktreePath })
  const failed = (blocker?: string): Trial => ({ ...trial, status: FAILED, blockers: present(blocker) })

  async function run(label: string, words: string[], timeoutMs: number, cwd: string) {
    const record = { label, cwd, ...(await command(words, timeoutMs, cwd)) }
    trial.commands.push(record)
    return record
  }
  const inBackend = (label: string, args: string[], timeoutMs: number) =>
    run(label, ['git', '-C', backendRoot, ...args], timeoutMs, root)

  /**
   * If two runs fetch at the same time, git refuses to update the ref for the slower one, which isn't the lane's fault.
   */
  async function fetchRef(label: string, refspec: string): Promise<boolean> {
    const attempt = () => inBackend(label, ['fetch', 'origin', refspec], SLOW_MS)
    const { ok, stderr } = await attempt()
    return ok || (stderr.includes('refs/remotes/origin/') && (await attempt()).ok)
  }

  if (!(await fetchRef('fetch-master', 'master'))) return failed()
  const master = await inBackend('read-origin-master', ['rev-parse', 'origin/master'], QUICK_MS)
  if (!master.ok) return failed()
  trial.fetchedBackendMasterSha = master.stdout || null
  if (!isTargetGiven && master.stdout && master.stdout !== target)
    return { ...trial, blockers: [movedMasterBlocker(master.stdout, target)] }

  for (const pr of prs) {
    // Without "+", a pull request couldn't be fetched again after a rebase.
    const refspec = `+pull/${pr}/head:refs/remotes/origin/pr/${pr}`
    if (!(await fetchRef(`fetch-pr-${pr}`, refspec))) return failed(`failed to fetch PR #${pr}`)
  }
  if (!(await inBackend('verify-target', ['rev-parse', '--verify', `${target}^{commit}`], QUICK_MS)).ok)
    return failed(`target backend master ${target} is not available locally`)
  await mkdir(dirname(worktreePath), { recursive: true })
  if (!(await inBackend('worktree-add', ['worktree', 'add', '--detach', worktreePath, target], SLOW_MS)).ok)
    return failed('failed to create isolated backend worktree')

  for (const pr of prs) {
    const merge = await run(`merge-pr-${pr}`, [...MERGE, `origin/pr/${pr}`], SLOW_MS, worktreePath)
    if (merge.ok) continue
    trial.conflictFiles = extractConflictFiles([merge])
    return failed(namingConflicts(`local merge failed for PR #${pr}`, trial.conflictFiles))
  }

  // Without -z, git would quote unusual names, and those files would miss the checks.
  const diff = await run(
    'changed-files',
    ['git', 'diff', '--name-only', '-z', target, '--'],
    QUICK_MS,
    worktreePath,
  )
  if (!diff.ok) return failed('failed to read changed files from lane worktree')
  trial.changedFiles = present(...diff.stdout.split('\0'))
  diff.stdout = trial.changedFiles.join('\n')

  for (const check of checksOf(trial.changedFiles, integration)) {
    const { label, words, files, timeoutMs, blocker, passesWith } = check
    if (files?.length === 0) continue
    const record = await command([...words, ...(files ?? []).map(asPath)], timeoutMs, worktreePath)
    const ok = record.ok || (record.status !== null && record.status === passesWith)
    trial.checks.push({ label, files, ...record, ok })
    if (!ok) return failed(blocker)
  }
  return { ...trial, status: CLEAN }
}

function checksOf(changedFiles: string[], { backendRoot, worktreePath, target }: LocalIntegration): Check[] {
  const python = backendPythonCommand(backendRoot)
  const remaining = changedFiles.filter(file => existsSync(join(worktreePath, file)))
  const matching = (pattern: RegExp) => remaining.filter(file => pattern.test(file))
  return [
    {
      label: 'yaml-parse',
      words: ['ruby', '-e', PARSE_YAML],
      files: matching(/\.ya?ml$/i),
      timeoutMs: QUICK_MS,
      blocker: 'YAML parse failed for lane changes',
    },
    {
      label: 'py-compile',
      words: [python, '-m', 'py_compile'],
      files: matching(/\.py$/),
      timeoutMs: SLOW_MS,
      blocker: 'Python compile failed for lane changes',
    },
    {
      label: 'diff-check',
      words: ['git', 'diff', '--check', target, '--'],
      timeoutMs: QUICK_MS,
      blocker: 'git diff --check failed for lane changes',
    },
    {
      label: 'pytest-changed-tests',
      words: ['env', 'ENV=development', python, '-m', 'pytest'],
      files: matching(/(^|\/)(test|tests)\/.*\.py$|(^|\/)test_.*\.py$/),
      timeoutMs: TESTS_MS,
      blocker: 'changed tests failed for lane changes',
      passesWith: NO_TESTS_COLLECTED,
    },
  ]
}

function backendPythonCommand(backendRoot: string): string {
  const own = join(backendRoot, 'venv/bin/python')
  return existsSync(own) ? own : 'python3'
}

/** A pull request may contain any file name. None may be read as an option, or as a file of options. */
const asPath = (file: string) => (/^[-@]/.test(file) ? `./${file}` : file)
