import { isActive, isFinished, needsJudgment, nextDueRun } from '../runs/runFacts'
import { formatNextRunAt } from '../shared/time'
import type { TeamHubLoopReadiness, TeamHubRun } from '../types'

/** Whether a room's loop can go on by itself, when it is next looked at, and what would bring the person in. */
export function buildLoopReadiness(runs: TeamHubRun[]): TeamHubLoopReadiness {
  const blocked = runs.find(needsJudgment)
  if (blocked) {
    return {
      state: 'blocked',
      label: 'Paused for judgment',
      nextCheckLine: 'Next check: after your decision',
      cadenceLine: blocked.scheduleLine,
      escalationLine: 'Escalates: needs you now',
    }
  }

  const scheduled =
    nextDueRun(runs) ?? runs.find(run => run.executionHandle === 'cron' && run.loopStage === 'waiting')
  const nextCheck = scheduled?.nextRunAt ? `Next check: ${formatNextRunAt(scheduled.nextRunAt)}` : null
  const active = runs.find(isActive)
  if (active) {
    return {
      state: 'running',
      label: 'Loop running',
      nextCheckLine: nextCheck ?? 'Next check: now',
      cadenceLine: (scheduled ?? active).scheduleLine,
      escalationLine: 'Escalates: failed proof or stopped run',
    }
  }
  if (scheduled) {
    return {
      state: 'scheduled',
      label: 'Always-on',
      nextCheckLine: nextCheck ?? 'Next check: scheduled',
      cadenceLine: scheduled.scheduleLine,
      escalationLine: 'Escalates: proof fails or retry budget is hit',
    }
  }

  const ready = runs.find(run => run.loopStage === 'plan' && run.validation.state === 'missing')
  if (ready) {
    return {
      state: 'ready',
      label: 'Ready to run',
      nextCheckLine: 'Next check: when launched',
      cadenceLine: ready.scheduleLine,
      escalationLine: 'Escalates: after validation fails',
    }
  }
  if (runs.length && runs.every(isFinished)) {
    return {
      state: 'complete',
      label: 'Validated',
      nextCheckLine: 'Next check: none scheduled',
      cadenceLine: 'Cadence: complete',
      escalationLine: 'Escalates: no action needed',
    }
  }
  return {
    state: 'manual',
    label: 'Manual',
    nextCheckLine: 'Next check: not scheduled',
    cadenceLine: 'Cadence: manual',
    escalationLine: 'Escalates: only when you start it',
  }
}
