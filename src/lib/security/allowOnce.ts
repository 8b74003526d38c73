/**
 * The question before anything runs that the person hasn't begun themselves. It is a native one, outside of any page,
 * and a no unless they press "Allow once". A window shows one at a time; the next waits for its turn.
 */
import { createKeyedQueue } from '../base/async/keyedQueue'
import { collapseSpaces, cutText, truncate } from '../base/text/plainText'
import type { PageWindow } from './pages'

const LONGEST_PLACE = 300
const LONGEST_PREVIEW = 1200
const LONGEST_DETAIL = 2000
const WARNING = 'This can run code or start autonomous work with your account and project access.'

export interface Question {
  message: string
  detail: string
}

/** A native question, answered by the number of a button. */
export interface QuestionOptions extends Question {
  type: 'question'
  title: string
  buttons: string[]
  defaultId: number
  cancelId: number
  noLink: boolean
  signal?: AbortSignal
}

export interface QuestionDialog<Window> {
  showMessageBox(window: Window, options: QuestionOptions): Promise<{ response: number }>
}

/** Never rejects: a question that can't be asked is a no, as is one that is withdrawn. */
export type AllowOnce<Window> = (
  window: Window,
  question: Question,
  withdrawn?: AbortSignal,
) => Promise<boolean>

export function createAllowOnce<Window extends PageWindow>(
  dialog: QuestionDialog<Window>,
): AllowOnce<Window> {
  const inTurn = createKeyedQueue<Window>()

  async function ask(window: Window, { message, detail }: Question, signal?: AbortSignal): Promise<boolean> {
    if (window.isDestroyed() || signal?.aborted) return false
    const { response } = await dialog.showMessageBox(window, {
      type: 'question',
      title: 'Allow Nuvro action?',
      message,
      detail: cutText(detail, LONGEST_DETAIL),
      buttons: ['Allow once', 'Cancel'],
      defaultId: 1,
      cancelId: 1,
      noLink: true,
      signal,
    })
    return response === 0 && !window.isDestroyed() && !signal?.aborted
  }

  return (...question) => inTurn(question[0], () => ask(...question)).catch(() => false)
}

/** What would run: the places that it works in, and the words that it acts on. */
export interface Act {
  places?: unknown[]
  words?: unknown
}

export function describeAct({ places = [], words }: Act): string {
  return [
    places
      .map(place => collapseSpaces(shown(place, LONGEST_PLACE)))
      .filter(Boolean)
      .join('\n'),
    shown(words, LONGEST_PREVIEW),
    WARNING,
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** What a handler reads from the value, without the blanks that could push the rest of it out of sight. */
function shown(value: unknown, longest: number): string {
  const text = String(value ?? '')
    .trim()
    .replace(/(\s)\s+/g, '$1')
  return truncate(text, longest, '…')
}
