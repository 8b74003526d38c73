/** Waits for the rest of a question, which often comes in several lines, and has it answered. One at a time. */
import { setTimeout as pause } from 'node:timers/promises'
import { briefly } from '../failures'
import { formatScreenContext, type LookAtScreen } from '../judge/screen'
import { CONTEXT_LINES } from '../listening/tail'
import { type Decision, isListening, type LaneContext, watchReply } from '../session'
import { isOpenAmbient } from '../settings'
import { isRepetition, spokenText } from '../speechText'
import type { Exchange } from './fastAnswer'

const COLLECT_STEP_MS = 150

export interface Question {
  /** Raw lines. */
  trigger: string
  before: string[]
  heardAt: string | null
  /** True without a wake word: the whole line is the question. */
  isWhole: boolean
  decision?: Decision
}

export interface QuestionsNeeds {
  answer(exchange: Exchange): Promise<void>
  lookAtScreen: LookAtScreen
}

export type Questions = ReturnType<typeof createQuestions>

export function createQuestions(context: LaneContext, { answer, lookAtScreen }: QuestionsNeeds) {
  const { session, timings, now, logEvent } = context
  let collecting: string[] | undefined
  let lastLineMs = 0
  let lastWakeMs = -Infinity

  async function collectThenAnswer(question: Question, isStale: () => boolean): Promise<void> {
    const { trigger, before, heardAt, isWhole, decision } = question
    const screen = isOpenAmbient(session.settings) ? lookAtScreen() : null
    const lines = [trigger]
    const startedMs = now()
    collecting = lines
    lastLineMs = startedMs
    const isOpen = () =>
      now() < Math.min(startedMs + timings.collectMaxMs, lastLineMs + timings.collectQuietMs) &&
      !questionLooksComplete(lines, isWhole ? undefined : session.settings.wakePattern)
    while (isListening(session) && !isStale() && isOpen()) await pause(COLLECT_STEP_MS)
    if (isStale()) return

    collecting = undefined
    const request = [trigger, ...lines.slice(1).filter(line => !isRepetition(line))]
    session.recentLines = [...before, ...request].slice(-CONTEXT_LINES)
    const screenLine = formatScreenContext(await screen)
    if (isListening(session) && !isStale())
      await answer({ before, request, heardAt, screen: screenLine, decision })
  }

  return {
    /** False while an answer runs or the last wake is too recent. Otherwise starts the cooldown. */
    takeTurn(): boolean {
      if (session.isAnswering || now() - lastWakeMs < timings.wakeCooldownMs) return false
      lastWakeMs = now()
      return true
    },

    ask(question: Question): void {
      const isStale = watchReply(session)
      session.isAnswering = true
      session.recentLines = []
      void collectThenAnswer(question, isStale)
        .catch(error => logEvent('answer_error', { ok: false, message: briefly(error) }))
        .finally(() => {
          // After a barge-in, `isAnswering` may belong to a newer wake.
          if (!isStale()) session.isAnswering = false
        })
    },

    /** Returns whether a question took the line. */
    collect(line: string): boolean {
      lastLineMs = now()
      collecting?.push(line)
      return collecting !== undefined
    },

    /** Also ends the cooldown for the next wake. */
    abandon(): void {
      collecting = undefined
      session.isAnswering = false
      lastWakeMs = -Infinity
    },
  }
}

/** With a wake pattern, only what follows the wake word counts. */
function questionLooksComplete(lines: string[], wakePattern?: RegExp): boolean {
  const text = lines.map(spokenText).join(' ').trim()
  const wake = wakePattern?.exec(text)
  if (wake === null) return false
  const question = wake ? text.slice(wake.index + wake[0].length) : text
  return /\w/.test(question) && /[.!?]$/.test(question)
}
