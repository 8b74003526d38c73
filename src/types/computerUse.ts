/** An engine that works with this computer's screen, keyboard and pointer. */

export const TOOL_NAME = 'local_computer_op'

export interface ComputerUseStatus {
  enabled: boolean
  screenRecording: ComputerUsePermission
  accessibility: boolean
  allowedApps: string[]
  /** An engine is at work on the screen. */
  active: boolean
}

export type ComputerUsePermission = 'granted' | 'denied' | 'not-determined'

export type ComputerUseRefusal =
  | 'computer_use_off'
  | 'app_not_allowed'
  | 'secure_input'
  | 'blocked_app'
  | 'user_stopped'
  | 'permission_missing'

/** One step on the screen, as its tool card shows it. */
export interface ComputerStep {
  action: string
  /** Screen points. */
  x?: number
  y?: number
  text?: string
  keys?: string
  direction?: string
  amount?: number
  app?: string
  seconds?: number
  /** The result has arrived. */
  finished?: boolean
  ok?: boolean
  frontmostApp?: string
  refused?: ComputerUseRefusal | (string & {})
  error?: string
  /** Its screenshot, which only the running window holds. */
  shotId?: string
}
