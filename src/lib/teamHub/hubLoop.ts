/** Where a project's hub loop keeps its state, and how its script is called. */
import { join, resolve } from 'node:path'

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
