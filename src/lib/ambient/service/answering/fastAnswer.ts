/** Answers a question aloud, sentence by sentence while the model writes, and hands the exchange to the deep lane. */
import { randomUUID } from 'node:crypto'
import type { Ask, NewOutcomeItem } from '../contract'
import type { DeepLane } from '../deep/deepLane'
import { briefly } from '../failures'
import { buildAnswerPrompt, NEEDS_CONTEXT } from '../prompts'
import { type Decision, isListening, type LaneContext, watchReply } from '../session'
import { spokenText } from '../speechText'
import type { CloudLane } from './cloudLane'
import type { PrivateLane } from './privateLane'
import { createSentenceStream, sayable } from './replies'
import type { Speaker } from './speaker'
import type { WarmClaude } from './warmClaude'

export interface Exchange {
  /** Raw lines: `before` the trigger, and from it on. */
  before: string[]
  request: string[]
  heardAt: string | null
  screen: string
  decision?: Decision
}

export interface FastAnswerNeeds {
  speaker: Speaker
  warm: WarmClaude
  cloud: CloudLane
  privateLane: PrivateLane
  deep: DeepLane
  /** Puts the answer on the card. */
  offer(item: Omit<NewOutcomeItem, 'sessionAt'>): void
}

interface Reply {
  text: string
  /** The deep lane owes the answer. */
  needsContext: boolean
  firstWordAt: string | null
}

export function createFastAnswer(context: LaneContext, lanes: FastAnswerNeeds) {
  const { session, needs, day, now, isoNow, emit, log, logEvent } = context
  const { speaker, warm, cloud, privateLane, deep, offer } = lanes
  let count = 0
  let lastAt: string | null = null

  const ask: Ask = (prompt, onDelta) => {
    if (session.settings.privateMode) return privateLane.answer(prompt, onDelta)
    if (needs.answerWith) return needs.answerWith(prompt, onDelta)
    if (session.settings.fastEngine === 'claude') return warm.ask(prompt, onDelta)
    return cloud.ask(prompt, { model: 'nuvro:fast', maxOutputTokens: 120, onDelta })
  }

  async function answer(exchange: Exchange): Promise<void> {
    const { before, request, screen } = exchange
    const heard = {
      line: request.map(spokenText).join(' '),
      previous_lines: before.slice(-2).map(spokenText),
    }
    if (session.isCaptureOnly || needs.classifyAmbientIntent(heard).captureOnly) return
    const [startedMs, isStale] = [now(), watchReply(session)]
    const { isEnabled } = session.settings.deep
    const reply = await speakReply(
      buildAnswerPrompt(before.join('\n'), request.join('\n'), isEnabled, screen),
    )
    if (!reply || isStale()) return
    record(exchange, reply, startedMs)
    deep.requestTick({
      trigger: 'wake',
      isGuess: exchange.decision !== undefined,
      fastReply: reply.text,
      needsContext: reply.needsContext,
      screen,
      work: needs.ambientWorkRequested(heard.line) ? heard : undefined,
    })
  }

  /** Undefined if there is nothing to record. */
  async function speakReply(prompt: string): Promise<Reply | undefined> {
    const { wakePattern, privateMode, fastEngine, deep } = session.settings
    const [startedMs, isStale] = [now(), watchReply(session)]
    const reply: Reply = { text: '', needsContext: false, firstWordAt: null }
    const said: string[] = []

    function say(text: string): void {
      if (isStale()) return
      said.push(text)
      speaker.speak(text, 'fast', at => {
        reply.firstWordAt ??= at
      })
    }

    const stream = createSentenceStream(wakePattern, say)
    try {
      reply.text = (await ask(prompt, stream.add)).trim() || "I'm here."
      stream.finish(reply.text)
    } catch (error) {
      if (isStale() || (fastEngine === 'nuvro' && cloud.handleAccessError(error))) return
      reply.text = "I'm having trouble answering right now."
      if (privateMode) log('mind_answer', { ok: false, ms: now() - startedMs })
      else logEvent('answer_error', { ok: false, message: briefly(error) })
    }
    if (stream.needsContext() || reply.text === NEEDS_CONTEXT) {
      reply.needsContext = deep.isEnabled
      reply.text = deep.isEnabled ? 'One sec.' : "I can't check that right now."
    }
    // A sentence with a wake word was left out, while the others were spoken.
    reply.text =
      wakePattern.test(reply.text) && said.length > 0 ? said.join(' ') : sayable(reply.text, wakePattern)
    if (!isListening(session)) return
    if (said.length === 0) say(reply.text)
    return reply
  }

  function record({ before, request, heardAt, decision }: Exchange, reply: Reply, startedMs: number): void {
    const [at, answerMs] = [isoNow(), now() - startedMs]
    const sinceHeardMs = now() - Date.parse(heardAt ?? '')
    const wakeToAnswerMs = Number.isNaN(sinceHeardMs) ? null : sinceHeardMs
    count++
    lastAt = at
    day.append(session.folder.answers, {
      heard_at: heardAt,
      first_word_at: reply.firstWordAt,
      answered_at: at,
      wake_to_answer_seconds: wakeToAnswerMs && wakeToAnswerMs / 1000,
      elapsed_seconds: answerMs / 1000,
      question: [...before, ...request].join('\n'),
      answer: reply.text,
      needs_context: reply.needsContext,
    })
    logEvent('answer', { ok: true, wakeToAnswerMs, answerMs })
    day.state.lanes.fast = {
      lastHeard: request.join('\n'),
      lastHeardAt: at,
      lastSaid: reply.text,
      lastSaidAt: at,
    }
    day.save()
    offer({
      id: randomUUID(),
      kind: 'spoken-answer',
      line: decision?.line ?? spokenText(request[0]!),
      previous_lines: decision?.previous_lines ?? before.slice(-2).map(spokenText),
      probability: decision?.p ?? null,
      label: reply.text.slice(0, 500),
      heardAt,
      at,
    })
    emit()
  }

  return { answer, count: () => count, lastAt: () => lastAt }
}
