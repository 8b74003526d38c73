/** A turn of the home teammate: an ordinary turn with its own closing texts, whose draft can be written again. */
import { HOME_PLAYER_SLUG } from '../../lib/homePlayer/identity'
import type { Message } from '../../types'
import type { Chats, OutgoingMessage } from '../chat/model'
import { stripStoppedAndMarker } from '../chat/model/drafts/interruptedText'
import { paragraphs } from '../chat/prompts/promptText'
import { nuvroSays, personSays } from '../onboarding/messages'

const ONLY_ATTACHMENTS = "I can't open attachments on this Mac yet. Paste the text here and I'll help."
const ATTACHMENTS_NOTE = "I can't open attachments yet, so this answers only your words."

/** Undefined for another engine's message. One that is queued behind a running turn comes here again. */
export function takeHomeMessage(chats: Chats, message: OutgoingMessage): Promise<string> | undefined {
  const { text, attachments, threadId, options } = message
  const { backendByThread, contextByThread, runningThreads } = chats.state.getState()
  const isHome =
    (contextByThread[threadId] ?? options.nuvroContext)?.teamMember === HOME_PLAYER_SLUG ||
    (options.targetBackend ?? backendByThread[threadId]) === 'home'
  if (!isHome) return undefined
  if (!runningThreads.has(threadId)) return runHomeThreadTurn(chats, message)
  // The chat may have another engine by then.
  chats.queueFollowUp(threadId, { text, attachments, options: { ...options, targetBackend: 'home' } })
  return Promise.resolve('')
}

export async function runHomeThreadTurn(
  chats: Chats,
  { text, attachments, projectId, threadId, options }: OutgoingMessage,
): Promise<string> {
  if (text.trim())
    return chats.send(text, attachments, projectId, threadId, {
      ...options,
      isTaken: true,
      targetBackend: 'home',
      statusLabel: 'Thinking on your Mac',
      finishReply: reply => finished(reply, attachments.length > 0),
    })
  if (attachments.length === 0) return ''
  const names = attachments.map(({ name }) => name).join(', ')
  const question = { ...personSays(names, attachments), staysOnDevice: true }
  await chats.editMessages(projectId, threadId, known => [...known, question, nuvroSays(ONLY_ATTACHMENTS)])
  return ONLY_ATTACHMENTS
}

/** Answers the same question for another mail, and replaces the draft only if a new one is written. */
export async function redraftHomeReply(
  chats: Chats,
  projectId: string,
  threadId: string,
  replyId: string,
  emailId: string,
): Promise<string> {
  const { messagesByThread, runningThreads } = chats.state.getState()
  const messages = messagesByThread[threadId] ?? []
  const index = messages.findIndex(({ id }) => id === replyId)
  const earlier = messages[index]
  const draft = earlier?.meta?.homeDraft
  const question = messages.slice(0, index).findLast(({ role }) => role === 'user')
  if (!earlier || !draft || !question || runningThreads.has(threadId)) return ''

  return chats.send(question.text ?? '', [], projectId, threadId, {
    isTaken: true,
    targetBackend: 'home',
    statusLabel: 'Redrafting on your Mac',
    redo: { question, reply: earlier },
    draftTarget: emailId,
    finishReply(reply) {
      const made = reply.turnOutcome === 'done' && reply.text?.trim() && reply.meta?.homeDraft
      if (made)
        return finished({
          ...reply,
          meta: { homeDraft: { ...made, options: draft.options?.length ? draft.options : made.options } },
        })
      const note = `Redraft ${reply.turnOutcome === 'stopped' ? 'stopped' : 'failed'}. This is the earlier draft.`
      return { ...earlier, meta: { ...earlier.meta, homeDraft: { ...draft, note, flagged: undefined } } }
    },
  })
}

function finished(reply: Message, hasAttachments = false): Message {
  const { turnOutcome, failure, meta: { homeDraft } = {}, parts: _, ...rest } = reply
  const said = stripStoppedAndMarker(reply.text ?? '').trim()
  const isStopped = turnOutcome === 'stopped'
  // An incomplete draft must not look like a finished one.
  if (turnOutcome === 'failed') return { ...rest, turnOutcome, failure, ...(homeDraft && { text: failure }) }
  const words = isStopped ? (said ? `${said}\n\nStopped here.` : 'Stopped before I had an answer.') : said
  return {
    ...rest,
    turnOutcome,
    text: words ? paragraphs(hasAttachments && ATTACHMENTS_NOTE, words) : 'No answer came back.',
    ...(said && { meta: { kind: 'home_answer', ...(homeDraft && !isStopped && { homeDraft }) } }),
  }
}
