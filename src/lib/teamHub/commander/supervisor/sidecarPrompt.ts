import { collapseSpaces } from '../../../base/text/plainText'

export interface SidecarLane {
  parentTaskRef?: string
  parentTaskTitle?: string
  decision: string
  sidecar: string
  childReport?: string
}

/** For side work while a person has to decide. It never decides for them. */
export function buildLoopSupervisorSidecarPrompt(lane: SidecarLane): string {
  const parent = lane.parentTaskRef || 'child task'
  return [
    `Loop Supervisor sidecar lane for ${parent}.`,
    `Parent: ${lane.parentTaskTitle || parent}.`,
    `Supervisor decision: ${lane.decision}.`,
    `Sidecar: ${collapseSpaces(lane.sidecar).replace(/^Sidecar while waiting: ?/i, '')}`,
    'The human gate remains intact.',
    'Keep the decision in the parent room; use the child thread only as proof.',
    'Allowed: proof review, receipt validation, stale-state checks, mission-state cleanup, and next-lane planning.',
    'Forbidden: do not assume the human answer, mutate the blocked surface, execute external actions, or replace the blocked goal.',
    'Return exact proof and one next decision using one of: next | wait | ask | stop.',
    ...(lane.childReport ? ['', 'Child report:', lane.childReport] : []),
  ].join('\n')
}
