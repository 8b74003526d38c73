import type { ComponentType } from 'react'
import type { DocumentSession } from '../documentSession'

export interface HeaderActionProps {
  /** Lasts as long as this document is shown: an answer that comes late can't reach another one through it. */
  session: DocumentSession
}

/** What can be done with a document as a whole. They stand in its header in this order. */
export const headerActions: readonly ComponentType<HeaderActionProps>[] = []
