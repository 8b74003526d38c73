/** The result of a trial merge, whether from git or from a fixture. */
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'
import { text } from '../../receipts/summaryFields'
import { outputStart } from '../frame/programs'
import { EXIT } from '../frame/step'

export const CLEAN = 'local-integration-clean'
const HELD = 'hold-for-refresh'
export const FAILED = 'local-integration-failed'

export interface Trial {
  status: typeof CLEAN | typeof HELD | typeof FAILED
  blockers: string[]
  fetchedBackendMasterSha: string | null
  conflictFiles: string[]
  worktreePath: string | null
  changedFiles: string[]
  checks: Fields[]
  commands: Fields[]
}

const PASSING_COMMANDS = [
  { label: 'fixture-local-merge', command: 'fixture merge lane refs', status: 0, ok: true, stdout: 'merged' },
  { label: 'fixture-diff-check', command: 'fixture git diff --check HEAD', status: 0, ok: true, stdout: '' },
]

export const integrationExitStatus = (status: string): number =>
  status === CLEAN ? EXIT.ready : status === HELD ? EXIT.held : EXIT.failed

/** A trial in which nothing has run yet. */
export const newTrial = (found: Partial<Trial>): Trial => ({
  status: HELD,
  blockers: [],
  fetchedBackendMasterSha: null,
  conflictFiles: [],
  worktreePath: null,
  changedFiles: [],
  checks: [],
  commands: [],
  ...found,
})

export const movedMasterBlocker = (fetched: string, target: string): string =>
  `backend origin/master advanced to ${fetched} after preflight target ${target}; rerun gate refresh before local integration`

export function extractConflictFiles(records: Fields[]): string[] {
  const lines = records.flatMap(({ stdout, stderr }) => `${textOf(stdout)}\n${textOf(stderr)}`.split(/\r?\n/))
  const paths = lines.flatMap(
    line => /CONFLICT\s+\([^)]+\):\s+Merge conflict in\s+(.+)$/i.exec(line)?.[1]?.trim() ?? [],
  )
  return [...new Set(paths)]
}

export const namingConflicts = (failure: string, conflictFiles: string[]): string =>
  conflictFiles.length > 0 ? `${failure}: ${conflictFiles.join(', ')}` : failure

export function fixtureCommands(fixture: Fields, target: string): Trial {
  const fetched = text(fixture.fetchedBackendMasterSha) ?? target
  const read = {
    label: 'fixture-read-origin-master',
    command: 'fixture git rev-parse origin/master',
    status: 0,
    ok: true,
    stdout: fetched,
  }
  const place = {
    fetchedBackendMasterSha: fetched,
    worktreePath: `/tmp/fixture-feedback-batch-lane-${target}`,
  }
  if (fetched !== target)
    return newTrial({ ...place, blockers: [movedMasterBlocker(fetched, target)], commands: [read] })

  const given = listOf(fixture.commands).map(recordOf)
  const commands: Fields[] = [read, ...(given.length > 0 ? given : PASSING_COMMANDS)]
  const isClean = commands.every(({ status, ok }) => status === 0 && ok !== false)
  const conflictFiles = extractConflictFiles(commands)
  return {
    ...place,
    status: isClean ? CLEAN : FAILED,
    blockers: isClean ? [] : [namingConflicts('fixture lane integration command failed', conflictFiles)],
    conflictFiles,
    changedFiles: listOf<string>(fixture.changedFiles),
    checks: commands.filter(({ label }) => /check|compile|parse|pytest/i.test(textOf(label))),
    commands,
  }
}

export const commandEntry = (record: Fields): Fields =>
  entryOf(record, ['label', 'command', 'cwd', 'status', 'ok'], outputStart)

/** A check's output is the proof, so it isn't cut. */
export const checkEntry = (record: Fields): Fields =>
  entryOf(record, ['label', 'command', 'status', 'ok', 'files'], output => output)

function entryOf(record: Fields, names: string[], keep: (output: string) => string): Fields {
  const [stdout, stderr] = [textOf(record.stdout), textOf(record.stderr)]
  return {
    ...Object.fromEntries(names.map(name => [name, record[name]])),
    ...(stdout && { stdout: keep(stdout) }),
    ...(stderr && { stderr: keep(stderr) }),
  }
}
