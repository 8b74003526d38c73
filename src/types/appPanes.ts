/** One operation on the app that is shown beside a chat. */
export interface PaneArgs {
  /** Made by the window. Who knows it may work the pane. */
  pane: string
  action: 'open' | 'read' | 'click' | 'fill' | 'scroll'
  app?: string
  /** A reference from the last read, or a control's label. */
  ref?: string
  text?: string
  direction?: 'up' | 'down'
}

/** What the main process asks of the window. */
export interface PaneRequest extends Omit<PaneArgs, 'action'> {
  id: string
  action: PaneArgs['action'] | 'describe'
  /** The control has to be as it was when it got this. */
  signature?: string
}

export interface PaneResult {
  ok: boolean
  /** The pane as text, or a line that confirms. */
  text?: string
  error?: string
  /** The rest answers `describe`. */
  ref?: string
  signature?: string
  control?: PaneControl
  /** The name of the app in which the control stands. */
  app?: string
  /** The text that it belongs to, such as the question that it answers. */
  around?: string
}

/** All that the click gate judges a control by. */
export interface PaneControl {
  tag: string
  type: string
  role: string
  label: string
  extra: string
  href: string
  isField: boolean
  inForm: boolean
  isSubmit: boolean
  searchForm: boolean
  formText: string
}
