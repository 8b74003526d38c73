/** A private session's model on this Mac: it answers, and turns what is said in one breath into an idea card. */
import type { Ask, PrivateMind } from '../contract'
import type { LaneContext } from '../session'
import { isFillerLine, isRepetition } from '../speechText'

export type PrivateLane = ReturnType<typeof createPrivateLane>

export function createPrivateLane({ session, needs, timings, now, isoNow, emit, log }: LaneContext) {
  let mind: PrivateMind | undefined
  /** The model's queue, as it does one thing at a time. Never rejects. */
  let work: Promise<unknown> = Promise.resolve()
  let waiting: { text: string; at: string }[] = []
  let timer: NodeJS.Timeout | undefined
  let cards = 0

  function flushIdea(): void {
    const lines = waiting
    waiting = []
    clearTimeout(timer)
    if (lines[0]) work = work.then(() => saveIdea(lines.map(({ text }) => text).join(' '), lines[0]!.at))
  }

  async function saveIdea(text: string, at: string): Promise<void> {
    if (!mind) return
    const startedMs = now()
    try {
      await mind.addIdea(text, { at })
      cards++
      log('mind_card', { ok: true, ms: now() - startedMs, words: text.split(/\s+/).length })
    } catch {
      session.lastError = 'Could not save the private idea. Please try again.'
      log('mind_card', { ok: false, ms: now() - startedMs })
    }
    if (session.state !== 'idle') emit()
  }

  const answer: Ask = async (prompt, onText) => {
    await work
    if (!mind) throw new Error('The private mind is closed.')
    return mind.answer(prompt, { onText })
  }

  return {
    answer,
    flushIdea,
    cards: () => cards,

    async open(): Promise<void> {
      const opening = (async () => {
        mind = await needs.createMind()
      })()
      work = opening.catch(() => {})
      await opening
    },

    collectIdea(text: string, at: string | null): void {
      if (isFillerLine(text) || isRepetition(text)) return
      waiting.push({ text, at: at ?? isoNow() })
      clearTimeout(timer)
      timer = setTimeout(flushIdea, timings.collectQuietMs)
    },

    /** Turns the last words into a card first. */
    async close(): Promise<void> {
      flushIdea()
      await work
      const closing = mind
      mind = undefined
      try {
        await closing?.close()
      } catch {
        // The session ends anyway.
      }
    },
  }
}
