import type { GmailAccount, InboxMessage, InboxMessageDetail, InboxSnapshot, InboxView } from '../../../types'
import type { ComposeDraft, ReplyDraft } from './drafts'
import type { HeldAction } from './heldActions'

/** The state of one Gmail account, which is replaced when another is chosen. */
export interface MailboxState {
  /** The shown list; undefined until this view has loaded. */
  snapshot?: InboxSnapshot
  /** The list's messages without those that were put away. */
  rows: readonly InboxMessage[]
  /** Archived and deleted messages, with the `list` that each was taken from. */
  putAway: ReadonlyMap<string, { action: HeldAction['action']; list: number }>
  /** Rises with each view or search that the person opens. */
  list: number
  /** `query` is the requested search, `resultsFor` that of the shown list. */
  query: string
  resultsFor: string
  isLoading: boolean
  isConnected: boolean
  /** Why the list isn't fresh. */
  error: string
  /** The result of the person's last action. */
  notice?: { text: string; isFailure?: boolean; undo?: () => void }
  /** Messages that the person has read or marked here. The rows don't tell this. */
  marks: ReadonlyMap<string, 'read' | 'unread'>
  /** The unread messages at the last look into the unread view, and its time. */
  unread?: { ids: ReadonlySet<string>; at: number }
  selectedId: string
  /** The message in the reading pane. Stays there even if a refresh removes it from the list. */
  opened?: InboxMessage
  details: ReadonlyMap<string, InboxMessageDetail>
  replies: ReadonlyMap<string, ReplyDraft>
  /** Rises when the person opens the reply box, which then takes the focus. */
  replyAsked: number
  compose?: ComposeDraft
  isComposing: boolean
  isCleaning: boolean
}

export interface InboxState extends MailboxState {
  accounts: readonly GmailAccount[]
  accountId: string
  view: InboxView
  held: readonly HeldAction[]
  isConnecting: boolean
}

export const emptyMailbox: MailboxState = {
  snapshot: undefined,
  rows: [],
  putAway: new Map(),
  list: 0,
  query: '',
  resultsFor: '',
  isLoading: true,
  isConnected: true,
  error: '',
  notice: undefined,
  marks: new Map(),
  unread: undefined,
  selectedId: '',
  opened: undefined,
  details: new Map(),
  replies: new Map(),
  replyAsked: 0,
  compose: undefined,
  isComposing: false,
  isCleaning: false,
}

/** An archived message has left only the inbox: the next search finds it, and it keeps its star. */
export function shownRows({ snapshot, putAway, list, query, view }: InboxState): InboxMessage[] {
  const showsArchived = Boolean(query) || view === 'starred'
  return (snapshot?.messages ?? []).filter(({ id }) => {
    const away = putAway.get(id)
    return !away || (showsArchived && away.action === 'archive' && away.list !== list)
  })
}

/** As far as this window knows: without other information, a message is unread. */
export function isRead({ marks, unread }: MailboxState, { id, date }: InboxMessage): boolean {
  const mark = marks.get(id)
  if (mark) return mark === 'read'
  return unread !== undefined && !unread.ids.has(id) && Date.parse(date) <= unread.at
}

/**
 * The state for the next visit: without old notices, and without hiding messages that may have been restored elsewhere.
 */
export function leftForLater(left: InboxState): Partial<InboxState> {
  const { snapshot, rows, putAway, held, details, opened, notice } = left
  return {
    snapshot: snapshot && { ...snapshot, messages: [...rows] },
    putAway: new Map([...putAway].filter(([id]) => held.some(action => action.id === id))),
    details: new Map([...details].filter(([id]) => id === opened?.id)),
    notice: notice?.isFailure ? notice : undefined,
  }
}

export const ownAddressOf = ({ accounts }: InboxState): string =>
  accounts.find(({ active }) => active)?.email ?? ''
