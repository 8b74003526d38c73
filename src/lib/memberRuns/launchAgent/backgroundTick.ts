/**
 * One start of a member's launch agent: a tick, unless the switch is off, the running application looks after the member,
 * or it rests after failures. The state file is only read; the operate script's lease and ledger keep runs apart and within the budget.
 */
import { join } from 'node:path'
import { LONGEST_TIMER_MS, MINUTE_MS } from '../../base/durations'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { isPidAlive } from '../../base/process/processIdentity'
import { keepNewest } from '../../base/process/runProcessCapture'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { memberAlwaysOnKey } from '../../members/identity'
import { spawnMemberWorker } from '../../members/loops/worker'
import { normalizeMemberAlwaysOnState } from '../../members/roster/alwaysOnState'
import { readProjectJson } from '../../projects/projectJson'
import { runsFolder } from '../../projects/runsFolder'
import { keepWorkingArguments } from '../alwaysOn/operateArguments'
import { tickReceiptName } from '../receipt/tickReceipt'
import { backgroundRest } from './backgroundRest'
import { memberFromArguments, writeAgentReceipt } from './scriptParts'

const LATE_CHECK_MS = 5000
const STDERR_KEPT = 2000

export interface BackgroundTickNeeds {
  scriptCommand: ScriptLauncher['scriptCommand']
  isTrusted: (project: string) => Promise<boolean>
  /** launchd removes the agent, or the person logs out. */
  stopSignal: AbortSignal
  /** How long past its own wall the tick may take to wind up, and how long it gets once it is told to end. */
  patience?: { pastWallMs: number; killAfterMs: number }
}

/** Answers the result line. */
export async function runBackgroundTick(values: Fields, needs: BackgroundTickNeeds): Promise<Fields> {
  const { project, slug: member, maxWallSeconds, row } = await memberFromArguments(values)
  const leaveReceipt = (fields: Fields) =>
    writeAgentReceipt(project, `member-always-on-${member}`, {
      kind: 'member-always-on-runner',
      member,
      ...fields,
    })
  const skip = (skipped: string) => ({ ok: true, skipped, member })

  const state = normalizeMemberAlwaysOnState(row)
  // The switch may have come with the folder.
  const off = !state.on ? 'switch_off' : !(await needs.isTrusted(project)) && 'folder_not_trusted'
  if (off) return { ...skip(off), receiptPath: await leaveReceipt({ ...skip(off), state: row }) }
  const age = Date.now() - Date.parse(state.lastTickAt ?? '')
  const isRecent = age >= 0 && age <= Math.max(1, state.intervalMinutes) * MINUTE_MS + LATE_CHECK_MS
  if (isRecent && isPidAlive(state.desktopSchedulerPid)) return skip('desktop_tick_recent')
  const { ok: canRun, agent, model } = recordOf(state.continuousChoice)
  if (canRun === false) return skip('unsupported_engine')
  const rest = await backgroundRest(project, member, state)
  if (rest) return { ...skip('resting'), until: rest.until }

  const operateReceipt = join(runsFolder(project), tickReceiptName(member, new Date()))
  const flags = keepWorkingArguments({ agent: textOf(agent), model: textOf(model) }, maxWallSeconds)
  const ended = await operate(project, [member, '--receipt', operateReceipt, ...flags], maxWallSeconds, needs)

  const { status: operateStatus = null, reason = null } = recordOf(
    await readProjectJson(project, operateReceipt),
  )
  const ok = ended.status === 0 && !ended.timedOut
  const receiptPath = await leaveReceipt({
    ok,
    ...ended,
    operateStatus,
    operateReason: reason,
    operateKey: memberAlwaysOnKey(project, member),
  })
  return { ok, member, status: ended.status, operateStatus, receiptPath }
}

async function operate(project: string, args: string[], maxWallSeconds: number, needs: BackgroundTickNeeds) {
  const { pastWallMs, killAfterMs } = needs.patience ?? { pastWallMs: 120_000, killAfterMs: 20_000 }
  const { env, ...launch } = needs.scriptCommand('member-operate', args)
  const child = spawnMemberWorker(project, {
    ...launch,
    env: { ...env, NODE_NO_WARNINGS: '1' },
    longestSeconds: Math.min(maxWallSeconds * 1000 + pastWallMs, LONGEST_TIMER_MS) / 1000,
    graceMs: killAfterMs,
  })
  child.stdout.resume()
  const stderr = keepNewest(child.stderr, STDERR_KEPT)
  let error: string | null = null
  child.on('error', failure => {
    error = failure.message
  })
  const stop = () => child.kill('SIGTERM')
  if (needs.stopSignal.aborted) stop()
  needs.stopSignal.addEventListener('abort', stop)
  await new Promise(resolve => child.on('close', resolve))
  needs.stopSignal.removeEventListener('abort', stop)

  const timedOut = (child.killed && !needs.stopSignal.aborted) || undefined
  const status = error ? null : child.exitCode
  return { status, signal: child.signalCode, error, timedOut, stderrTail: stderr() || null }
}
