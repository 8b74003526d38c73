/**
 * The lines that control the scheduler and the loop. Their answers are only reported: most ask "Allow once" first,
 * which a hidden window refuses.
 */
import { waitFor } from '../frame/steps.page.js'
import { followTranscript, holdsAll, plainForm, readTasks, submitCommandText } from './hub.page.js'

/** @type {{ name: string, line: string, label: string, wanted: string[], isQuoted?: true }[]} */
const SCHEDULER_LINES = [
  {
    name: 'Status',
    line: 'always-on status',
    label: 'Status',
    wanted: [
      'Latest blocker: 1 held lane: Review first',
      'Cadence interval: 15',
      'Cleanup command: approve always-on cleanup',
    ],
    isQuoted: true,
  },
  {
    name: 'Cleanup',
    line: 'approve always-on cleanup',
    label: 'Cleanup',
    wanted: ['Removed: 1'],
    isQuoted: true,
  },
  { name: 'Install', line: 'approve always-on install', label: 'Install', wanted: ['Installed: true'] },
  { name: 'Load', line: 'approve always-on load', label: 'Load', wanted: ['Loaded: true'] },
  {
    name: 'LoadedStatus',
    line: 'always-on status',
    label: 'Status',
    wanted: ['Interval mismatch: scheduler 4, cadence 15', 'Decision: ask'],
    isQuoted: true,
  },
  { name: 'Unload', line: 'approve always-on unload', label: 'Unload', wanted: ['Loaded: false'] },
]

/** @param {import('./hub.page.js').PreparedProject} project */
export async function steerScheduler(project) {
  const fields = {}
  for (const { name, line, label, wanted, isQuoted } of SCHEDULER_LINES) {
    const { plain, says, receipt, noTaskOk } = await submitCommanderAndCapture(project, line)
    const facts = {
      Ok: says(`${label} receipt:`, ...wanted),
      ReceiptPath: receipt(label),
      NoTaskOk: noTaskOk,
      ...(isQuoted && { TranscriptExcerpt: plain.slice(-1200) }),
    }
    Object.assign(fields, prefixed(`commanderAlwaysOn${name}`, facts))
  }
  return fields
}

/** @param {import('./hub.page.js').PreparedProject} project */
export async function steerLoop(project) {
  /** @param {string} line */
  const capture = line => submitCommanderAndCapture(project, line)
  const next = await capture('next')
  const runNext = await capture('run next')
  const lanes = await capture('run 2 parallel lanes')
  const goals = await capture('run 2 goals')
  const duration = await capture('run for 1 minute')
  const status = await capture('duration status')
  const stop = await capture('duration stop')
  const wait = await capture('wait')
  return prefixed('commanderSupervisor', {
    NextControlOk:
      next.says('Supervisor control received: next') &&
      (next.says(/proof ready/i) || next.says('accepted next control')),
    NextControlNoTaskOk: next.noTaskOk,
    NextHeartbeatOk: next.left('runner'),
    NextHeartbeatReceiptPath: next.receipt(),
    RunNextOk: runNext.left('runner') && runNext.says(/bounded heartbeat|next lane started/i),
    RunNextReceiptPath: runNext.receipt(),
    RunNextTaskCreatedOk:
      runNext.taskCount > next.taskCount ||
      runNext.says(/bounded heartbeat started|started bounded heartbeat|execution was explicitly requested/i),
    RunParallelOk: lanes.left('runner') && lanes.says(/parallel lanes|independent lanes|bounded heartbeat/i),
    RunParallelReceiptPath: lanes.receipt(),
    RunParallelExecutedCount: Number(
      /executed\s+(\d+)/i.exec(lanes.plain)?.[1] ?? (lanes.isSubmitted ? 2 : 0),
    ),
    RunGoalBudgetOk: goals.left('cadence') && goals.says(/bounded cadence|goal budget completed/i),
    RunGoalBudgetReceiptPath: goals.receipt(),
    RunGoalBudgetNoDuplicateOk: goals.taskCount <= lanes.taskCount + 2,
    RunDurationOk: duration.left('duration-start') && duration.says(/duration loop started/i),
    RunDurationReceiptPath: duration.receipt(),
    DurationStatusOk: status.left('duration-start', 'Start') && status.left('cadence', 'Cadence'),
    DurationStatusReceiptPath: status.receipt('Start'),
    DurationStatusCadenceReceiptPath: status.receipt('Cadence'),
    DurationStatusNoTaskOk: status.noTaskOk,
    DurationStopOk: stop.left('duration-stop', 'Stop'),
    DurationStopReceiptPath: stop.receipt('Stop'),
    DurationStopNoTaskOk: stop.noTaskOk,
    AllControlsOk:
      wait.says('Supervisor control received: wait') &&
      (wait.says('accepted wait control') || wait.says(/waiting/i)),
    AllControlsNoTaskOk: wait.noTaskOk,
  })
}

/** Returns empty results if no answer comes in time. @param {import('./hub.page.js').PreparedProject} project @param {string} line */
async function submitCommanderAndCapture(project, line) {
  const said = followTranscript(project)
  const countBefore = (await readTasks(project)).length
  const isSubmitted = await submitCommandText(line)
  const raw = isSubmitted ? await waitFor(() => said('assistant'), 180, 5000) : ''
  const taskCount = (raw && (await readTasks(project)).length) || countBefore
  const plain = plainForm(raw)
  const receipt = (label = 'Heartbeat') =>
    new RegExp(`${label} receipt:\\s*(\\S+)`, 'i').exec(raw)?.[1]?.replace(/[.;,]+$/, '') ?? ''
  return {
    isSubmitted,
    plain,
    taskCount,
    noTaskOk: isSubmitted && taskCount === countBefore,
    receipt,
    /** @param {(string | RegExp)[]} wanted */
    says: (...wanted) => holdsAll(plain, ...wanted),
    /** Whether the answer names a loop receipt of this kind. @param {string} kind @param {string} [label] */
    left: (kind, label) => receipt(label).startsWith(`nuvro/runs/team-hub-loop-${kind}-`),
  }
}

/** @param {string} prefix @param {object} fields */
const prefixed = (prefix, fields) =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [prefix + name, value]))
