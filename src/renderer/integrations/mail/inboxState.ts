import type { GmailAccount, InboxMessage, InboxMessageDetail, InboxSnapshot, InboxView } from '../../../types'
import type { ComposeDraft, ReplyDraft } from './drafts'
import type { HeldAction } from './heldActions'

/** All that belongs to one Gmail account, and goes when another is chosen. */
export interface MailboxState {
  /** The list that is shown; none as long as nothing of this view is known. */
  snapshot?: InboxSnapshot
  /** Its messages, without those that were put away. */
  rows: readonly InboxMessage[]
  /** Each with the way it went, and the list that it was taken from. */
  putAway: ReadonlyMap<string, { action: HeldAction['action']; list: number }>
  /** Counts up with each view or search that the person asks for. */
  list: number
  /** The search that is asked for, and the one that the list answers. */
  query: string
  resultsFor: string
  isLoading: boolean
  isConnected: boolean
  /** Why the list isn't fresh. */
  error: string
  /** What became of something that the person did. */
  notice?: { text: string; isFailure?: boolean; undo?: () => void }
  /** What the person did to messages here. The rows don't say which of them were read. */
  marks: ReadonlyMap<string, 'read' | 'unread'>
  /** All that was unread when the person last looked for that, and the time of it. */
  unread?: { ids: ReadonlySet<string>; at: number }
  selectedId: string
  /** In the reading pane. It stays there when a refresh takes it from the list. */
  opened?: InboxMessage
  details: ReadonlyMap<string, InboxMessageDetail>
  replies: ReadonlyMap<string, ReplyDraft>
  /** Counts up when the person asks for the reply box, which then takes the focus. */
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

/** An archived message has left the inbox, not the mailbox: the next search finds it, and it keeps its star. */
export function shownRows({ snapshot, putAway, list, query, view }: InboxState): InboxMessage[] {
  const showsArchived = Boolean(query) || view === 'starred'
  return (snapshot?.messages ?? []).filter(({ id }) => {
    const away = putAway.get(id)
    return !away || (showsArchived && away.action === 'archive' && away.list !== list)
  })
}

/** As far as this window can know: a message is new until something says otherwise. */
export function isRead({ marks, unread }: MailboxState, { id, date }: InboxMessage): boolean {
  const mark = marks.get(id)
  if (mark) return mark === 'read'
  return unread !== undefined && !unread.ids.has(id) && Date.parse(date) <= unread.at
}

/** What the person's next look begins with: no old news, and nothing hidden that they may have brought back elsewhere. */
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
