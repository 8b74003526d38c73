import type { CodeHost } from './codeHost'
import type { Handoff, HandoffState } from './handoffState'
import type { History } from './history'
import type { PassEvents } from './summary'
import type { TaskTool } from './taskTool'

/** Shared by the steps of one call, under its lock. They change `state`, which is saved after the last one. */
export interface Pass {
  root: string
  state: HandoffState
  events: PassEvents
  history: History
  tasks: ReturnType<TaskTool>
  codeHost: CodeHost
  agentCommitEmail: string
  now(): number
}

type HandoffList = 'reviewsRouted' | 'proven' | 'reopened' | 'waiting' | 'autoMerged' | 'moved'

export function tell({ events }: Pass, list: HandoffList, { id }: Handoff): void {
  events[list] = [...(events[list] ?? []), id]
}

export const stampOf = ({ now }: Pass): string => new Date(now()).toISOString()
