/** One notice in the notification center. */
export interface NotificationCenterRow {
  id: string
  source: 'turn-done' | 'catchup' | 'inbox' | 'crm' | 'calendar' | 'mission' | 'app' | (string & {})
  title: string
  body: string
  ts: number
  /** How many notices were folded into this row. */
  count: number
  /** A `banner` is also shown by the operating system. */
  priority: 'banner' | 'digest'
  action: NotificationActionPayload | null
}

/** Where a click on a notice leads. */
export interface NotificationActionPayload {
  view?: 'thread' | 'inbox' | 'crm' | 'calendar' | 'teamHub'
  id?: string
  projectId?: string
  threadId?: string
  teamMember?: string
}

/** What a window tells of a turn that has ended. */
export interface TurnDone {
  projectId: string
  threadId: string
  teamMember?: string
  memberName?: string
  threadTitle?: string
  /** `needs`: it waits for the person. */
  status: 'done' | 'needs' | 'stopped' | 'unknown'
  stopped?: boolean
  /** It ran on its own; the person didn't send it. */
  background?: boolean
  replyText?: string
  needsUserReason?: string
}
