import type { MissionProjection, NuvroTurnReceipt } from '../../../../types'
import { HOUR_MS, MINUTE_MS } from '../../../base/durations'
import { textOf, trimmedTextOf } from '../../../base/json/fields'
import { normalizeTaskStatus } from '../shared/text'
import { isoTime, numericTimestamp } from '../shared/time'
import type { TeamHubRunInput } from '../types'

const INTERVAL = /^(\d+(?:\.\d+)?)\s*(m|mins?|minutes?|h|hrs?|hours?|s|secs?|seconds?)$/
const UNIT_MS: Record<string, number> = { h: HOUR_MS, m: MINUTE_MS, s: 1000 }
/** Looser than `INTERVAL`: "every 15 minutes" is a schedule, though without a known next time. */
const SOUNDS_SCHEDULED = /cron|launchagent|\d\s*[mh]/i

export function runFromMissionProjection(mission: MissionProjection, projectId: string): TeamHubRunInput {
  const status = normalizeTaskStatus(mission.status)
  const alwaysOn = mission.always_on === true
  const objective = textOf(mission.objective)
  const owner = textOf(mission.owner)
  const nextRunAt = mission.next_run_at || inferredMissionNextRunAt(mission)
  const proof = mission.proof || mission.receipt_path
  return {
    id: `mission:${mission.id}`,
    title: objective,
    projectId,
    context: owner ? { teamMember: owner } : undefined,
    goal: `Mission: ${objective}`,
    detail: textOf(mission.next_action || mission.stop_condition) || undefined,
    lastMovedAt: mission.updated_at || mission.created_at || null,
    longTerm: true,
    missionAlwaysOn: alwaysOn,
    loop: alwaysOn || mission.cadence !== 'manual' || status === 'running',
    cron: !!nextRunAt || SOUNDS_SCHEDULED.test(textOf(mission.cadence)),
    schedule: mission.cadence || null,
    nextRunAt,
    ...missionStanding(status, alwaysOn, mission.verifier_result?.passed === true),
    stateSource: 'mission',
    receipt: missionReceipt(mission),
    review: status === 'complete' && proof ? { proof, reward: null } : undefined,
  }
}

function missionStanding(
  status: string,
  alwaysOn: boolean,
  isVerified: boolean,
): Pick<TeamHubRunInput, 'state' | 'loopStage'> {
  if (status === 'running') return { state: 'running', loopStage: 'do' }
  if (status === 'complete') return { state: 'passed', loopStage: 'done' }
  if (['blocked', 'stopped', 'paused'].includes(status)) return { state: 'needs', loopStage: 'review' }
  // An always-on mission waits for its next tick even after a pass.
  const state = isVerified && !alwaysOn ? 'passed' : 'waiting'
  if (status === 'ready') return { state, loopStage: alwaysOn ? 'waiting' : 'validate' }
  return { state, loopStage: 'plan' }
}

function inferredMissionNextRunAt(mission: MissionProjection): string | null {
  const cadence = mission.always_on === true && missionCadenceMs(mission.cadence)
  const anchor = numericTimestamp(mission.last_tick_at || mission.updated_at || mission.created_at)
  return cadence && anchor !== null ? isoTime(anchor + cadence) : null
}

function missionCadenceMs(cadence: unknown): number | null {
  const [, amount, unit] = INTERVAL.exec(trimmedTextOf(cadence).toLowerCase()) ?? []
  return (unit && Number(amount) * UNIT_MS[unit.charAt(0)]!) || null
}

/** The verifier's result in the form of a turn's receipt, so that both are judged alike. It is never stored. */
function missionReceipt({
  receipt_path,
  verifier_result: result,
  proof,
  next_action,
}: MissionProjection): NuvroTurnReceipt | null {
  if (!receipt_path && !result) return null
  const receipt: NuvroTurnReceipt = {
    schema: 'nuvro.mission_receipt.v1',
    path: receipt_path || undefined,
    final: proof || next_action || undefined,
    verifier: result ? { mission: { ok: result.passed === true, command: result.command } } : undefined,
  }
  if (result?.passed === true) {
    return {
      ...receipt,
      success: true,
      status: 'ok',
      expectation: { level: 'ok', label: 'Mission verifier passed' },
    }
  }
  if (result?.passed === false) {
    const label = result.stderr || 'Mission verifier failed'
    return { ...receipt, success: false, status: 'error', expectation: { level: 'fail', label } }
  }
  return receipt
}
