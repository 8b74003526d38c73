import { type TeamHubRun, teamHubRunIsRunnableMission } from '../../../lib/teamHub/model'

/** The single action on a run's card. */
export function runActionOf(
  run: Pick<TeamHubRun, 'id' | 'state' | 'attention' | 'missionAlwaysOn'>,
  isActiveMission: boolean,
) {
  if (isActiveMission) return 'Sleep'
  if (run.state === 'running') return 'Stop'
  if (run.state === 'queued') return 'Cancel'
  if (teamHubRunIsRunnableMission(run)) return 'Wake'
  if (run.attention === 'needs_judgment') return 'Review'
  return run.state === 'passed' ? 'Clear' : 'Open'
}
