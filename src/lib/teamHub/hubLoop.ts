/** Where a project's hub loop keeps its state, and how its script is called. */
import { join, resolve } from 'node:path'

/** How long a pass starts new work. The last piece may take 75 seconds more. */
export const PASS_BUDGET_MS = 150_000
/** Long enough not to end a pass in the middle. It fits into a four-minute interval. */
export const PASS_TIMEOUT_MS = 230_000
/** The variable for the time of a pass's request: a stop may come while its process still loads. */
export const PASS_STARTED_AT = 'TEAM_HUB_LOOP_PASS_STARTED_AT'

export const teamHubLoopControlPath = (root: string): string =>
  join(root, '.nuvro/state/team-hub-loop-control.json')

export const teamHubDurationStatePath = (root: string): string =>
  join(root, '.nuvro/state/team-hub-loop-duration.json')

export const teamHubDurationRunKey = (root: string): string => resolve(root)

export function teamHubLoopScriptArgs(root: string, request: { limit?: unknown; execute?: boolean }) {
  const limit = Math.min(Math.max(Number(request.limit) || 1, 1), 10)
  const acting = request.execute ? ['--execute', '--confirm-autonomy-policy'] : []
  return ['--project', root, '--limit', String(limit), ...acting]
}
