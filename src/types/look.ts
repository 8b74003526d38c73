/** How the application looks, as people and engines have changed it. */
export interface InterfacePayload {
  /** The saved description. */
  spec: Record<string, unknown>
  base: InterfaceCss
  /** Looks of their own for chats on one family of engines. */
  engines: Record<string, InterfaceCss>
  canUndo: boolean
  canReset: boolean
  /** What the last change asked for and didn't get. */
  rejected: InterfaceRejection[]
}

export interface InterfaceRejection {
  /** Such as colors.accent; empty for the whole look. */
  path: string
  reason: string
}

/** A look as a page puts it on. */
export interface InterfaceCss {
  /** Null: the person's own choice of theme holds. */
  theme: 'coffee' | 'paper' | null
  vars: Record<string, string>
  attrs: Record<string, string>
  /** In place of `vars` while the window is light. */
  lightVars?: Record<string, string>
}

export interface InterfaceSetAnswer extends InterfacePayload {
  ok: true
  /** Paths that were asked for and hold now. */
  applied: string[]
  /** Saved fields that had to go with the change. */
  removed: InterfaceRejection[]
}
