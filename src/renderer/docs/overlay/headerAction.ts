import type { DocumentSession } from '../documentSession'

export interface HeaderActionProps {
  /** Lasts as long as this document is shown: an answer that comes late can't reach another one through it. */
  session: DocumentSession
  /** The editor's editable element. */
  surface: () => HTMLElement
}
