/** Replies and new mails. A draft goes only when its mail has left, or the person discards it. */
import type { InboxMessage } from '../../../types'
import { plainErrorText } from '../../ui/plainErrorText'
import { addressReply, type ComposeDraft, canSendComposed, canSendReply, type ReplyDraft } from './drafts'
import { asRefusal, type InboxContext } from './inboxContext'
import { type InboxState, ownAddressOf } from './inboxState'

const NOT_SENT = 'Could not send. Try again.'
const NEW_MAIL: ComposeDraft = { to: '', subject: '', body: '' }

export function createWriting({ bridge, state, inMailbox }: InboxContext) {
  const withReply = (id: string, change: Partial<ReplyDraft> | undefined) => (known: InboxState) => {
    const replies = new Map(known.replies)
    if (change) replies.set(id, { body: '', replyAll: false, ...replies.get(id), ...change })
    else replies.delete(id)
    return { replies }
  }
  const withComposed = (change: Partial<ComposeDraft>) => (known: InboxState) => ({
    compose: { ...NEW_MAIL, ...known.compose, ...change },
  })

  /** Answers what went wrong; nothing when the mail has left. */
  async function send(mail: Omit<Parameters<typeof bridge.inboxSend>[0], 'accountId'>): Promise<string> {
    const { request, isCurrent } = inMailbox()
    const { ok, error } = await bridge.inboxSend({ ...request, ...mail }).catch(asRefusal(NOT_SENT))
    if (ok) state.setState({ notice: { text: `Sent to ${mail.to}.` } })
    // Its box has gone with the account.
    else if (!isCurrent())
      state.setState({ notice: { text: `The mail to ${mail.to} was not sent.`, isFailure: true } })
    return ok ? '' : plainErrorText(error, NOT_SENT)
  }

  return {
    startReply(id: string): void {
      state.setState(known => ({ ...withReply(id, {})(known), replyAsked: known.replyAsked + 1 }))
    },
    editReply: (id: string, change: Partial<ReplyDraft>) => state.setState(withReply(id, change)),
    discardReply: (id: string) => state.setState(withReply(id, undefined)),

    async sendReply(message: InboxMessage): Promise<void> {
      const { id } = message
      const { set } = inMailbox()
      const known = state.getState()
      const draft = known.replies.get(id)
      if (!draft || !canSendReply(draft)) return
      set(withReply(id, { isSending: true, error: '' }))
      const failure = await send(addressReply(message, draft, known.details.get(id), ownAddressOf(known)))
      set(withReply(id, failure ? { isSending: false, error: NOT_SENT } : undefined))
    },

    startComposing: () => state.setState(known => ({ ...withComposed({})(known), isComposing: true })),
    editComposed: (change: Partial<ComposeDraft>) => state.setState(withComposed(change)),
    closeComposed: () => state.setState({ isComposing: false }),
    discardComposed: () => state.setState({ isComposing: false, compose: undefined }),

    async sendComposed(): Promise<void> {
      const { set } = inMailbox()
      const { compose } = state.getState()
      if (!compose || !canSendComposed(compose)) return
      set(withComposed({ isSending: true, error: '' }))
      const error = await send({ to: compose.to.trim(), subject: compose.subject, body: compose.body })
      if (!error) return set({ isComposing: false, compose: undefined })
      set(known => ({
        ...withComposed({ isSending: false, error })(known),
        ...(!known.isComposing && {
          notice: { text: `The mail to ${compose.to} was not sent.`, isFailure: true },
        }),
      }))
    },
  }
}
