/** One notice in the notification center. */
export interface NotificationCenterRow {
  id: string
  source: 'turn-done' | 'catchup' | 'inbox' | 'crm' | 'calendar' | 'mission' | 'app' | (string & {})
  title: string
  body: string
  ts: number
  /** The number of notices combined in this row. */
  count: number
  /** A `banner` is also shown by the operating system. */
  priority: 'banner' | 'digest'
  action: NotificationActionPayload | null
}

/** The target of a click on a notice. */
export interface NotificationActionPayload {
  view?: 'thread' | 'inbox' | 'crm' | 'calendar' | 'teamHub'
  id?: string
  projectId?: string
  threadId?: string
  teamMember?: string
}

/** A window's report of an ended turn. */
export interface TurnDone {
  projectId: string
  threadId: string
  teamMember?: string
  memberName?: string
  threadTitle?: string
  /** `needs`: the turn waits for the person. */
  status: 'done' | 'needs' | 'stopped' | 'unknown'
  stopped?: boolean
  /** The turn started by itself, without a message from the person. */
  background?: boolean
  replyText?: string
  needsUserReason?: string
}
