/** What may be spoken of a model's reply. Never a wake word: the application would call itself. */
import { withoutMarkdown } from '../../../base/text/plainText'
import { NEEDS_CONTEXT } from '../prompts'

const FALLBACK_REPLIES = ["I'm here.", 'Listening.', 'Go ahead.']

/** The full stop of an abbreviation ends no sentence: "Dr. Lee", "J. Smith", "No. 5". */
const END_BEFORE_MORE = /(?<!\b(?:dr|mrs?|ms|prof|st|vs|approx|[a-z])(?=\.)|\bn[or](?=\.\s+\d))[.!?](?=\s)/i

export const SENTENCE_END = /[.!?](?=\s|$)/

const ADDRESS = /https?:\/\/(?:www\.)?([^\s/?#]+?)(?:[/?#]\S*?)?(?=[.,;:!?)]*(?:\s|$))/g

/** The voice would spell out marks and addresses, and "[[" begins a command to it. */
export const audible = (reply: string): string =>
  withoutMarkdown(reply)
    .replace(ADDRESS, '$1')
    .replace(/\[\[|\]\]/g, '')
    .trim()

/** Empty if every fallback holds a wake word. */
export const safeFallbackReply = (wakePattern: RegExp): string =>
  FALLBACK_REPLIES.find(reply => !wakePattern.test(reply)) ?? ''

export const sayable = (reply: string, wakePattern: RegExp): string =>
  wakePattern.test(reply) ? safeFallbackReply(wakePattern) : reply

/** Cuts a reply into sentences while it is still being written. */
export function createSentenceStream(wakePattern: RegExp, onSentence: (sentence: string) => void) {
  let rest = ''
  let hasBegun = false
  const needsContext = () => rest.trimStart().startsWith(NEEDS_CONTEXT)

  function cut(isFinal: boolean): void {
    while (rest && !needsContext()) {
      // A full stop at a piece's end may not end the sentence: "It costs 12." may go on with "50 euros."
      const end = rest.search(END_BEFORE_MORE) + 1 || (isFinal ? rest.length : 0)
      if (end === 0) return
      const sentence = rest.slice(0, end).trim()
      rest = rest.slice(end)
      if (sentence && !wakePattern.test(sentence)) onSentence(sentence)
    }
  }

  return {
    needsContext,
    add(piece: string): void {
      hasBegun = true
      rest += piece
      cut(false)
    },
    /** The whole `reply` counts only if the engine sent no pieces. */
    finish(reply: string): void {
      if (!hasBegun) rest = reply
      cut(true)
    },
  }
}
