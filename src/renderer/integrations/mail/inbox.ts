/**
 * The inbox of one person in one project. It outlives its screen, which calls `refresh` on opening and `close` at the
 * end.
 */
import { createStore } from 'zustand/vanilla'
import { hasText } from '../../../lib/base/json/fields'
import { unique } from '../../../lib/base/lists'
import type { InboxSnapshot, InboxView } from '../../../types'
import { plainErrorText } from '../../ui/plainErrorText'
import { startGoogleProductSignIn } from '../startGoogleProductSignIn'
import { markActiveGmailAccount, readActiveGmailAccount, storeActiveGmailAccount } from './activeGmailAccount'
import { asRefusal, type InboxBridge, type InboxContext } from './inboxContext'
import { emptyMailbox, type InboxState, leftForLater, ownAddressOf, shownRows } from './inboxState'
import { keptDrafts } from './keptDrafts'
import { createTriage } from './triage'
import { createWriting } from './writing'

const PAGE_SIZE = 50
const NOISE_VIEWS: readonly InboxView[] = ['promotions', 'updates', 'social']
const NOT_LOADED = 'Could not load your inbox. Refresh to try again.'
const NOT_CONNECTED = 'Could not connect Gmail. Check your connection and try again.'
const NOT_SAVED = 'Could not save your mail preference. Try again.'

export type Inbox = ReturnType<typeof createInbox>

export interface InboxOwner {
  email: string
  isSignedIn(): boolean
}

export function createInbox(bridge: InboxBridge, scope: InboxContext['scope'], owner: InboxOwner) {
  const place = JSON.stringify([owner.email, scope.projectId])
  const drafts = keptDrafts(place)
  const mailboxOf = (accountId: string) => ({ ...emptyMailbox, ...drafts.read(accountId), accountId })
  const state = createStore<InboxState>(() => ({
    ...mailboxOf(readActiveGmailAccount()),
    accounts: [],
    view: 'inbox',
    held: [],
    isConnecting: false,
  }))
  state.subscribe((shown, before) => {
    const isEdit = shown.compose !== before.compose || shown.replies !== before.replies
    if (isEdit && shown.accountId === before.accountId) drafts.write(shown.accountId, shown)
  })
  let isOpen = true
  let mailbox = 0
  let latestRead = 0
  let latestConnect = 0
  let accountsRead: Promise<void> | undefined

  const inMailbox: InboxContext['inMailbox'] = () => {
    const begunIn = mailbox
    const isCurrent = () => begunIn === mailbox
    return {
      request: { ...scope, accountId: state.getState().accountId },
      isCurrent,
      set: change => isCurrent() && state.setState(change),
    }
  }
  const context = { bridge, state, scope, place, isOpen: () => isOpen, inMailbox }
  const { sendHeld, sendLeftovers, stopReading, ...triage } = createTriage(context, owner.isSignedIn)
  const { tellUnsent, stopTelling, ...writing } = createWriting(context, drafts)

  const paint = (snapshot: InboxSnapshot | undefined, resultsFor = '') =>
    state.setState(shown => ({ snapshot, rows: shownRows({ ...shown, snapshot }), resultsFor }))

  /** An empty screen first shows the saved copy. Only the latest read is ever shown. */
  async function load(): Promise<void> {
    const attempt = ++latestRead
    const { view, query, snapshot } = state.getState()
    const request = { ...inMailbox().request, view, query, limit: PAGE_SIZE }
    const read = (cacheOnly: boolean) =>
      bridge.getInboxSnapshot({ ...request, cacheOnly }).catch(asRefusal(NOT_LOADED))
    state.setState({ isLoading: true, error: '' })

    if (!snapshot && !query) {
      const saved = await read(true)
      if (saved.ok && attempt === latestRead) paint(saved)
    }
    // Listing the accounts settles who owns the saved copies, which would invalidate a running read.
    if (state.getState().accounts.length === 0) await accountsRead
    if (attempt !== latestRead) return
    const answer = await read(false)
    if (attempt !== latestRead) return

    const isConnected = !('connected' in answer && answer.connected === false)
    const shown = state.getState()
    // A failed read keeps the mails, unless the account is gone or the search is new.
    if (answer.ok) {
      paint(answer, query)
      const isWhole = view === 'unread' && !query && !answer.stale && answer.messages.length < PAGE_SIZE
      if (isWhole)
        state.setState({ unread: { ids: new Set(answer.messages.map(({ id }) => id)), at: Date.now() } })
    } else if (!isConnected || shown.resultsFor !== query) paint(undefined, query)
    else paint(shown.snapshot && { ...shown.snapshot, stale: true }, query)
    const error = answer.ok && !answer.error ? '' : plainErrorText(answer.error, NOT_LOADED)
    state.setState({ isLoading: false, isConnected, error })
  }

  async function readAccounts(): Promise<void> {
    const answer = await bridge.getGmailAccounts(scope).catch(() => undefined)
    // A failure also shows in the list of messages.
    if (!answer?.ok) return
    const accounts = markActiveGmailAccount(answer.accounts ?? [], state.getState().accountId)
    state.setState({ accounts })
    const { accountId } = accounts.find(({ active }) => active) ?? state.getState()
    if (accountId !== state.getState().accountId) leaveDisconnected(accountId)
  }

  /** Takes along an unfinished new mail, which the person couldn't find any more in the disconnected account. */
  function leaveDisconnected(accountId: string): void {
    const { accountId: gone, compose, isComposing, replies } = state.getState()
    enterAccount(accountId)
    const known = state.getState()
    if (!hasText(compose?.body) || compose?.isSending || hasText(known.compose?.body)) return
    drafts.write(gone, { compose: undefined, replies })
    const text = `That Gmail account is no longer connected. Your new mail will go out from ${ownAddressOf(known)}.`
    state.setState({ compose, isComposing, notice: { text, isFailure: true } })
  }

  function enterAccount(accountId: string): void {
    sendHeld()
    mailbox++
    state.setState(({ accounts }) => ({
      ...mailboxOf(accountId),
      accounts: markActiveGmailAccount(accounts, accountId),
    }))
    void load()
  }

  function refresh(): Promise<void> {
    isOpen = true
    sendLeftovers()
    tellUnsent()
    accountsRead = readAccounts()
    return load()
  }

  function show(view: InboxView, query: string): Promise<void> {
    paint(undefined, query)
    state.setState(({ list }) => ({ view, query, list: list + 1, selectedId: '', opened: undefined }))
    return load()
  }

  return {
    state,
    ...triage,
    ...writing,
    refresh,

    /** Sends all held actions, as nobody can undo them any more. */
    close(): void {
      isOpen = false
      stopReading()
      stopTelling()
      state.setState(leftForLater)
      sendHeld()
    },

    showView: (view: InboxView) => show(view, ''),
    /** An empty search returns to the view. */
    search: (words: string) => show(state.getState().view, words.trim()),
    dismissNotice: () => state.setState({ notice: undefined }),

    async switchAccount(accountId: string): Promise<void> {
      const chosen = state.getState().accounts.find(account => account.accountId === accountId)
      if (!chosen || chosen.active) return
      enterAccount(accountId)
      storeActiveGmailAccount(accountId)
      const { set } = inMailbox()
      const saved = await bridge
        .googleAccounts({ ...scope, action: 'defaults', accountId, products: ['gmail'] })
        .catch(() => undefined)
      if (!saved?.ok && !saved?.unsupported)
        set({ notice: { text: saved?.error || NOT_SAVED, isFailure: true } })
    },

    /** Archives all mail of the noisy views, such as promotions. Can be undone like any archive. */
    async cleanUp(): Promise<void> {
      const { request, set, isCurrent } = inMailbox()
      if (state.getState().isCleaning) return
      set({ isCleaning: true, notice: undefined })
      const lists = await Promise.all(
        NOISE_VIEWS.map(view =>
          bridge.getInboxSnapshot({ ...request, view, limit: PAGE_SIZE }).catch(asRefusal('')),
        ),
      )
      set({ isCleaning: false })
      if (!isCurrent()) return
      const { putAway } = state.getState()
      const found = lists.flatMap(list => ('messages' in list && list.ok && list.messages) || [])
      const ids = unique(found.map(({ id }) => id)).filter(id => !putAway.has(id))
      if (ids.length > 0) return triage.archiveTogether(ids)
      const failed = lists.every(({ ok }) => !ok) && lists[0]
      const text = failed
        ? plainErrorText(failed.error, 'Could not clean up. Try again.')
        : 'Nothing was found to archive in Promotions, Updates or Social.'
      set({ notice: { text, isFailure: Boolean(failed) } })
    },

    async connectGmail(): Promise<void> {
      const attempt = ++latestConnect
      state.setState({ isConnecting: true, error: '', notice: undefined })
      const { ok, error } = await startGoogleProductSignIn(bridge, 'gmail', scope).catch(
        asRefusal(NOT_CONNECTED),
      )
      if (attempt !== latestConnect) return
      const text = ok ? 'Finish connecting Gmail in your browser, then refresh.' : error || NOT_CONNECTED
      state.setState({ isConnecting: false, notice: { text, isFailure: !ok } })
    },
  }
}
