/** Keeps the company-shape proof fresh without a person: runs the one step that the plan allows, under a lock. */
import { join } from 'node:path'
import { MINUTE_MS } from '../../../base/durations'
import type { Holder } from '../../../base/files/lock'
import { type Fields, recordOf, textOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import { LAST_WORK_MS } from '../../../companyShape/steps/frame/programs'
import { readFile, withLock } from '../../../projects/ownFiles'
import { type ScriptHost, truncateOutput } from '../scriptHost'
import { companyShapeMaintenancePlan } from './companyShapePlan'
import { lastLineAsJson } from './runTick'

const STEP_TIMEOUT_MS = 20 * MINUTE_MS
/** Longer than a step may run. */
const COMPANY_SHAPE_MAINTENANCE_LOCK_STALE_MS = 30 * MINUTE_MS

interface Maintenance {
  projectPath: string
  execute: boolean
  /** A file with the status, to read instead of asking for it. */
  fixture: string | null
}

interface Outcome extends Fields {
  ok: boolean
  executed: boolean
}

export async function runCompanyShapeMaintenance(maintenance: Maintenance, host: ScriptHost) {
  const { projectPath, execute } = maintenance
  const startedAt = new Date().toISOString()
  const { packet, statusCommand, failure } = await loadCompanyShapeStatus(maintenance, host)
  const { step, reason, sourceCommand } = companyShapeMaintenancePlan(packet)
  const words = step && host.scriptWords(step.script, step.args)
  const record = (outcome: Partial<Outcome> = {}): Outcome => ({
    startedAt,
    finishedAt: new Date().toISOString(),
    ok: true,
    executed: false,
    status: 0,
    reason,
    statusCommand,
    sourceCommand,
    command: words?.map(quoted).join(' ') ?? null,
    stdout: '',
    stderr: '',
    ...outcome,
  })
  if (failure) return record({ ok: false, reason: 'company-shape status failed', ...failure })
  if (!words || !execute) return record()

  const lockPath = join(projectPath, '.nuvro/state/team-hub-loop-company-shape-maintenance.lock.json')
  const holder = { pid: process.pid, startedAt: new Date().toISOString(), command: process.argv.join(' ') }
  const run = await withLock(lockPath, { record: holder, isStale }, () => runStep(words, projectPath, host))
  return run.acquired
    ? record({ lockPath, ...run.value })
    : record({ lockPath, reason: 'company-shape maintenance already running', existingLock: run.heldBy })
}

async function loadCompanyShapeStatus({ projectPath, fixture }: Maintenance, host: ScriptHost) {
  if (fixture) {
    const packet = recordOf(JSON.parse((await readFile(fixture, 'utf8')).trim() || '{}'))
    return { packet, statusCommand: `fixture:${fixture}` }
  }

  const words = host.scriptWords('company-shape-status', ['--project', projectPath])
  const { ok, status, stdout, stderr, error } = await host.run(words, { timeoutMs: 30_000 })
  const packet = jsonOf(stdout.trim() || '{}')
  const hasFailed = !ok || packet === undefined
  return {
    packet: recordOf(packet),
    statusCommand: words.join(' '),
    failure: hasFailed && { status, stdout: truncateOutput(stdout), stderr: truncateOutput(stderr || error) },
  }
}

async function runStep(words: string[], projectPath: string, host: ScriptHost): Promise<Outcome> {
  const { ok, status, stdout, stderr, error, timedOut } = await host.run(words, {
    cwd: projectPath,
    env: { FEEDBACK_BATCH_NO_REPORT: '1', TEAM_HUB_RECEIPT_ONLY: '1' },
    timeoutMs: STEP_TIMEOUT_MS,
    forceKillAfterMs: LAST_WORK_MS,
  })
  const answer = jsonOf(stdout.trim() || '{}')
  // The step ended well, and found that the proof isn't ready.
  const { externalActionsAllowed, safeToAct } = recordOf(answer)
  const blocked = status === 2 && externalActionsAllowed === false && safeToAct === false
  return {
    ok: ok || blocked,
    executed: true,
    blocked,
    // After a time-out, the exit status says nothing.
    status: timedOut ? null : status,
    stdout: truncateOutput(stdout),
    stderr: truncateOutput(stderr || error),
    error: error || null,
    summary: answer ?? lastLineAsJson(stdout) ?? null,
  }
}

/** A lock that doesn't say when it was taken is judged by its file's age. */
function isStale({ record, ageMs }: Holder): boolean {
  const heldMs = Date.now() - Date.parse(textOf(record?.startedAt))
  return (Number.isNaN(heldMs) ? ageMs : heldMs) > COMPANY_SHAPE_MAINTENANCE_LOCK_STALE_MS
}

const quoted = (word: string) => (/^[\w@./:=+-]+$/.test(word) ? word : `"${word.replace(/["\\]/g, '\\$&')}"`)
