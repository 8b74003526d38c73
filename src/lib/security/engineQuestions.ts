/**
 * What a page needs the person's "Allow once" for, an engine's tool needs too. The question stands over the window of
 * the engine's chat. Without a yes the tool does nothing, and the engine is told why.
 */
import { MINUTE_MS } from '../base/durations'
import { capitalizeLabel } from '../base/text/capitalizeLabel'
import type { EngineChat } from '../engines/neighbours'
import { type Act, type AllowOnce, describeAct } from './allowOnce'
import type { PageWindow } from './pages'

const PERSON_ANSWERS_WITHIN_MS = 5 * MINUTE_MS

/** How long a forwarded call has to wait: the answer needs a moment to come back. */
export const PATIENT_TIMEOUT_MS = PERSON_ANSWERS_WITHIN_MS + 10_000

const REFUSED =
  'The person said no, so nothing was done. Don’t try it another way; ask what they want instead.'
const UNANSWERED = 'Nobody answered the question, so nothing was done. Ask again when the person is back.'
const NO_WINDOW = 'No window shows this chat any more, so the person can’t be asked. Nothing was done.'

export interface EngineAct extends Act {
  /** What will happen, as a question to the person. */
  question: string
}

/** Settles when the person has allowed it, and else fails with the sentence for the engine. */
export type AskPerson = (act: EngineAct) => Promise<void>

/** Who calls a tool: a chat's engine, known by its secret, and its way to the person. */
export interface ToolCaller extends EngineChat {
  askPerson: AskPerson
}

export interface EngineQuestionsNeeds<Window> {
  allowOnce: AllowOnce<Window>
  /** The one in which the chat is at work. */
  windowOf: (threadId: string) => Window | undefined
  titleOf: (chat: EngineChat) => Promise<string | undefined>
  answerWithinMs?: number
}

export type AskForEngine = (chat: EngineChat, act: EngineAct, hungUp: AbortSignal) => Promise<void>

export function createEngineQuestions<Window extends PageWindow>({
  allowOnce,
  windowOf,
  titleOf,
  answerWithinMs = PERSON_ANSWERS_WITHIN_MS,
}: EngineQuestionsNeeds<Window>): AskForEngine {
  return async (chat, { question, ...act }, hungUp) => {
    const window = windowOf(chat.threadId)
    if (!window) throw new Error(NO_WINDOW)
    const overdue = AbortSignal.timeout(answerWithinMs)
    const title = await titleOf(chat).catch(() => undefined)
    const asker = `${capitalizeLabel(chat.engine)} asks for this in ${title ? `the chat “${title}”` : 'a chat of this window'}.`
    const isAllowed = await allowOnce(
      window,
      { message: question, detail: `${asker}\n\n${describeAct(act)}` },
      AbortSignal.any([hungUp, overdue]),
    )
    if (isAllowed) return
    if (window.isDestroyed()) throw new Error(NO_WINDOW)
    throw new Error(overdue.aborted ? UNANSWERED : REFUSED)
  }
}
