/** Replies and new mails. A draft is deleted only after sending, or when the person discards it. */
import { hasText } from '../../../lib/base/json/fields'
import { MAIL_UNCONFIRMED } from '../../../lib/integrations/failureTexts'
import type { InboxMessage } from '../../../types'
import { plainErrorText } from '../../ui/plainErrorText'
import { unfinishedSend } from '../unfinishedSend'
import {
  addressReply,
  type ComposeDraft,
  canSendComposed,
  canSendReply,
  type ReplyDraft,
  recipientsOf,
} from './drafts'
import { asRefusal, type InboxContext } from './inboxContext'
import { type InboxState, ownAddressOf } from './inboxState'
import type { KeptDrafts, MailDrafts } from './keptDrafts'

const NOT_SENT = 'Could not send. Try again.'
const LONGEST_SEND_MS = 20_000
const NEW_MAIL: ComposeDraft = { to: '', subject: '', body: '' }

export function createWriting({ bridge, state, place, isOpen, inMailbox }: InboxContext, kept: KeptDrafts) {
  const unfinished = unfinishedSend(`inbox:${place}`)
  const warn = (text: string) => state.setState({ notice: { text, isFailure: true } })
  const withReply = (id: string, change: Partial<ReplyDraft> | undefined) => (known: MailDrafts) => {
    const replies = new Map(known.replies)
    if (change) replies.set(id, { body: '', replyAll: false, ...replies.get(id), ...change })
    else replies.delete(id)
    return { replies }
  }
  const withComposed = (change: Partial<ComposeDraft>) => (known: MailDrafts) => ({
    compose: { ...NEW_MAIL, ...known.compose, ...change },
  })

  /** Changes the drafts of the current account, even after switching to another. */
  function draftsHere() {
    const { accountId } = state.getState()
    return (change: (known: MailDrafts) => Partial<MailDrafts>) => {
      if (state.getState().accountId === accountId) return state.setState(change)
      const known = kept.read(accountId)
      kept.write(accountId, { ...known, ...change(known) })
    }
  }

  /** Offers to restore a discarded draft for a moment. */
  function offerBack(text: string, change: (known: MailDrafts) => Partial<InboxState>): void {
    const undo = () => state.setState(known => ({ ...change(known), notice: undefined }))
    state.setState({ notice: { text, undo } })
  }

  /** Returns the error; empty if the mail was sent. */
  async function send(mail: Omit<Parameters<typeof bridge.inboxSend>[0], 'accountId'>): Promise<string> {
    const { request, isCurrent } = inMailbox()
    unfinished.note(unsentText(mail.to), LONGEST_SEND_MS)
    const { ok, error } = await bridge.inboxSend({ ...request, ...mail }).catch(asRefusal(NOT_SENT))
    if (ok || isOpen()) unfinished.clear()
    if (ok) state.setState({ notice: { text: `Sent to ${mail.to}.` } })
    // The draft's box isn't visible any more.
    else if (!isCurrent()) warn(unsentText(mail.to))
    return ok ? '' : plainErrorText(error, NOT_SENT)
  }

  return {
    /** Warns of a mail whose screen was closed while it was being sent. */
    tellUnsent: () => unfinished.tellLeftover(warn),
    stopTelling: unfinished.stopTelling,

    startReply(id: string): void {
      state.setState(known => ({ ...withReply(id, {})(known), replyAsked: known.replyAsked + 1 }))
    },
    editReply: (id: string, change: Partial<ReplyDraft>) => state.setState(withReply(id, change)),
    discardReply(id: string): void {
      const draft = state.getState().replies.get(id)
      state.setState(withReply(id, undefined))
      if (hasText(draft?.body)) offerBack('Reply discarded.', withReply(id, draft))
    },

    async sendReply(message: InboxMessage): Promise<void> {
      const { id } = message
      const set = draftsHere()
      const known = state.getState()
      const draft = known.replies.get(id)
      if (!draft || !canSendReply(draft)) return
      set(withReply(id, { isSending: true, error: '' }))
      const failure = await send(addressReply(message, draft, known.details.get(id), ownAddressOf(known)))
      if (!failure) return set(withReply(id, undefined))
      set(withReply(id, { isSending: false, error: failure === MAIL_UNCONFIRMED ? failure : NOT_SENT }))
      // The person has moved on, and doesn't see the reply box.
      if (state.getState().opened?.id !== id || state.getState().isComposing)
        warn(unsentText(message.fromEmail))
    },

    startComposing: () => state.setState(known => ({ ...withComposed({})(known), isComposing: true })),
    editComposed: (change: Partial<ComposeDraft>) => state.setState(withComposed(change)),
    closeComposed: () => state.setState({ isComposing: false }),
    discardComposed(): void {
      const { compose } = state.getState()
      state.setState({ isComposing: false, compose: undefined })
      if (hasText(compose?.body)) offerBack('Message discarded.', () => ({ compose, isComposing: true }))
    },

    async sendComposed(): Promise<void> {
      const set = draftsHere()
      const { compose } = state.getState()
      if (!compose || !canSendComposed(compose)) return
      set(withComposed({ isSending: true, error: '' }))
      const error = await send({ to: recipientsOf(compose.to), subject: compose.subject, body: compose.body })
      if (!error) return set(() => ({ isComposing: false, compose: undefined }))
      set(withComposed({ isSending: false, error }))
      if (!state.getState().isComposing) warn(unsentText(compose.to))
    },
  }
}

const unsentText = (to: string) => `Your mail to ${to} may not have gone out. Look in your sent mail first.`
