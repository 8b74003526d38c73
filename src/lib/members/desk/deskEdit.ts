import type { Message } from '../../../types'

/** A change of a desk's messages. */
export interface DeskEdit {
  /** The whole new list. */
  messages: Message[]
  /** The rows that are new or replaced. */
  upserted: Message[]
  removedIds: string[]
  moveToEnd?: boolean
}
