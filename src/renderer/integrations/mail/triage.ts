/** Moving through the list, reading messages, and archiving or deleting them. */
import { plainErrorText } from '../../ui/plainErrorText'
import { createHeldActions, type HeldAction } from './heldActions'
import { asRefusal, type InboxContext } from './inboxContext'
import { type InboxState, shownRows } from './inboxState'

/** While a key is held, the messages that it passes aren't loaded. */
const SETTLE_MS = 80

const FAILED = {
  archive: 'Could not archive the message. It is back in the list.',
  trash: 'Could not delete the message. It is back in the list.',
}

export function createTriage(
  { bridge, state, scope, place, isOpen, inMailbox }: InboxContext,
  isOwnerSignedIn: () => boolean,
) {
  let settling: ReturnType<typeof setTimeout> | undefined

  const held = createHeldActions({
    place,
    onChange: held => state.setState({ held }),
    async send(action) {
      // After a change of the sign-in, this would reach another mailbox. The owner's next inbox sends it.
      if (!isOwnerSignedIn()) return false
      const { ok } = await bridge.inboxAction({ ...scope, ...action }).catch(asRefusal(''))
      if (!ok) {
        setPutAway([action.id])
        state.setState({ notice: { text: FAILED[action.action], isFailure: true } })
      }
      // While the inbox is closed, a failure isn't settled: the next one retries and reports it.
      return ok || isOpen()
    },
  })

  /** Without an `action`, restores the messages. */
  function setPutAway(ids: readonly string[], action?: HeldAction['action']): void {
    state.setState(shown => {
      const putAway = new Map(shown.putAway)
      for (const id of ids) {
        if (action) putAway.set(id, { action, list: shown.list })
        else putAway.delete(id)
      }
      return { putAway, rows: shownRows({ ...shown, putAway }) }
    })
  }

  const setMark =
    (id: string, mark: 'read' | 'unread') =>
    ({ marks }: InboxState) => ({
      marks: new Map(marks).set(id, mark),
    })

  async function loadDetail(id: string): Promise<void> {
    const { request, set } = inMailbox()
    if (state.getState().details.get(id)?.ok) return
    set(({ details }) => ({ details: new Map([...details].filter(([other]) => other !== id)) }))
    const detail = await bridge.getInboxMessage({ ...request, id }).catch(asRefusal(''))
    set(({ details }) => ({ details: new Map(details).set(id, detail) }))
    if (detail.ok) set(setMark(id, 'read'))
  }

  /** An open reading pane follows the selection. */
  function select(
    selectedId = '',
    { opens = Boolean(state.getState().opened), waitMs = SETTLE_MS } = {},
  ): void {
    const opened = opens ? state.getState().rows.find(({ id }) => id === selectedId) : undefined
    state.setState({ selectedId, opened, replyAsked: 0 })
    clearTimeout(settling)
    if (opened) settling = setTimeout(loadDetail, waitMs, opened.id)
  }

  return {
    loadDetail,

    move(step: 1 | -1): void {
      const { rows, selectedId } = state.getState()
      const index = rows.findIndex(({ id }) => id === selectedId)
      const next = rows[index < 0 ? 0 : index + step]
      if (next) select(next.id)
    },

    read(id: string): void {
      select(id, { opens: true, waitMs: 0 })
      state.setState({ isComposing: false })
    },

    closeMessage: () => state.setState({ opened: undefined }),

    /** The row disappears at once; the request waits for an undo. */
    putAway(id: string, action: HeldAction['action']): void {
      const { rows, selectedId, opened, accountId } = state.getState()
      const index = rows.findIndex(row => row.id === id)
      if (index < 0 && opened?.id !== id) return
      setPutAway([id], action)
      if (id === selectedId) select((rows[index + 1] ?? rows[index - 1])?.id)
      held.hold([{ id, action, accountId }])
    },

    /** Archives messages of any view together, with one undo. */
    archiveTogether(ids: readonly string[]): void {
      const { accountId, selectedId } = state.getState()
      setPutAway(ids, 'archive')
      if (ids.includes(selectedId)) select()
      held.hold(ids.map(id => ({ id, action: 'archive', accountId })))
    },

    undo(): void {
      const ids = held.undo().map(({ id }) => id)
      setPutAway(ids)
      const [only, ...others] = ids
      if (only && others.length === 0) select(only)
    },

    async mark(id: string, action: 'read' | 'unread'): Promise<void> {
      const { request, set } = inMailbox()
      const { ok, error } = await bridge.inboxAction({ ...request, action, id }).catch(asRefusal(''))
      const text = ok
        ? `Marked as ${action}.`
        : plainErrorText(error, `Could not mark the message as ${action}.`)
      set({ notice: { text, isFailure: !ok } })
      if (ok) set(setMark(id, action))
    },

    sendHeld: held.sendAll,

    sendLeftovers(): void {
      for (const { id, action } of held.sendLeftovers()) setPutAway([id], action)
    },

    stopReading: () => clearTimeout(settling),
  }
}
