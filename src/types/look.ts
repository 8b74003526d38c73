/** The application's look, as changed by people and engines. */
export interface InterfacePayload {
  /** The saved description. */
  spec: Record<string, unknown>
  base: InterfaceCss
  /** Separate looks for chats on one engine family. */
  engines: Record<string, InterfaceCss>
  canUndo: boolean
  canReset: boolean
  /** Requested changes that were rejected. */
  rejected: InterfaceRejection[]
}

export interface InterfaceRejection {
  /** Such as colors.accent; empty for the whole look. */
  path: string
  reason: string
}

/** A look in the form that a page applies. */
export interface InterfaceCss {
  /** With null, the person's own choice of theme applies. */
  theme: 'coffee' | 'paper' | null
  vars: Record<string, string>
  attrs: Record<string, string>
  /** Replaces `vars` while the window is light. */
  lightVars?: Record<string, string>
}

export interface InterfaceSetAnswer extends InterfacePayload {
  ok: true
  /** Requested paths that were changed. */
  applied: string[]
  /** Saved fields that the change had to remove. */
  removed: InterfaceRejection[]
}
