/** Merges a lane's pull requests into a worktree of its own and runs the backend's quick checks on what they change. */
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
  /** A target that a person named stands, wherever master has gone. */
  isTargetGiven: boolean
}

interface Check {
  label: string
  words: string[]
  /** Without files a check looks at all changes; with an empty list it has nothing to do. */
  files?: string[]
  timeoutMs: number
  blocker: string
  /** An exit status that is no failure either. */
  passesWith?: number
}

const [QUICK_MS, SLOW_MS, TESTS_MS] = [60_000, 180_000, 300_000]

/**
 * Git refuses a second merge while the first isn't committed. The commits go with the worktree, so they need none of the
 * person's hooks, name or key.
 */
const MERGE = [
  'git',
  ...['core.hooksPath=/dev/null', 'user.name=Nuvro', 'user.email=nuvro@localhost'].flatMap(setting => [
    '-c',
    setting,
  ]),
  ...['merge', '--no-ff', '--no-edit', '--no-gpg-sign'],
]

/** Loading them would also refuse sound files, such as those with an alias or a date. */
const PARSE_YAML = 'require "yaml"; ARGV.each { |file| YAML.parse_file(file) }'

/** What pytest answers when the changed files hold helpers but no test. */
const NO_TESTS_COLLECTED = 5

/** The first command that fails ends it. */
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

  /** Of two runs that fetch the same news, git refuses the slower one its ref. That is no fault of the lane. */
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
    // With "+", or a pull request that was rebased since the last run could never be fetched again.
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

  // Without -z, git would quote unusual names, and those files would escape the checks.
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

/** A pull request chooses the names of its files. None may read as an option, or as a file of options. */
const asPath = (file: string) => (/^[-@]/.test(file) ? `./${file}` : file)
