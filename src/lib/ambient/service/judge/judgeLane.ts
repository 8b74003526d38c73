/**
 * Asks the judge whether a line without a wake word was meant for the application, one line at a time. Calls cost
 * money, so the cheap tests come first, old speech is dropped, and a judge that fails is left alone for a while.
 */
import { isRecent, MINUTE_MS } from '../../../base/durations'
import type { Fields } from '../../../base/json/fields'
import type { Questions } from '../answering/questions'
import type { Judge } from '../contract'
import { briefly } from '../failures'
import { type Decision, isListening, type LaneContext } from '../session'
import { isOpenAmbient } from '../settings'
import { isFillerLine, isRepetition, spokenText, stampOf } from '../speechText'
import type { Acted, JudgedActions } from './actions'
import type { LookAtScreen } from './screen'
import { decideJudgeTier, type JudgeTier, type JudgeVerdict } from './tier'

const JUDGE_MIN_CHARS = 3
const JUDGE_PRIORITY_DEPTH = 3
const JUDGE_FAILURES_BEFORE_BACKOFF = 3
const JUDGE_FAILURE_BACKOFF_MS = 60_000

const LIKE_A_REQUEST =
  /\?|\b(can|could|would|will|please|play|pause|resume|open|switch|show|tell|what|why|how|where|when|who|which|draft|write|find|search|start|stop|remember|note|help)\b/i

interface Heard {
  text: string
  /** Raw lines. */
  before: string[]
  heardAt: string | null
  /** When it was queued, or held. */
  sinceMs: number
}

export interface JudgeLaneNeeds {
  actions: JudgedActions
  questions: Questions
  lookAtScreen: LookAtScreen
  record(entry: Fields): void
}

export type JudgeLane = ReturnType<typeof createJudgeLane>

export function createJudgeLane(
  context: LaneContext,
  { actions, questions, lookAtScreen, record }: JudgeLaneNeeds,
) {
  const { session, needs, timings, now, isoNow, logEvent } = context
  const client = needs.judge?.enabled === false ? undefined : needs.judge
  let queue: Heard[] = []
  let isBusy = false
  let held: Heard | undefined
  let callTimes: number[] = []
  let [calls, failures, gaveUpAt] = [0, 0, Number.NaN]
  let lastError: string | null = null

  function maybeJudge(line: string, before: string[]): void {
    const text = spokenText(line)
    if (!client || !isOpenAmbient(session.settings) || !isListening(session)) return
    if (
      text.replace(/[^\p{L}\p{N}]/gu, '').length < JUDGE_MIN_CHARS ||
      isFillerLine(text) ||
      isRepetition(line)
    )
      return
    queue.push({ text, before, heardAt: stampOf(line), sinceMs: now() })
    if (!isBusy) void workOffQueue(client)
  }

  async function workOffQueue(judge: Judge): Promise<void> {
    isBusy = true
    let isBurst = false
    for (dropStale(); queue.length > 0 && isListening(session); dropStale()) {
      isBurst ||= queue.length > JUDGE_PRIORITY_DEPTH
      const index = isBurst
        ? Math.max(
            0,
            queue.findLastIndex(({ text }) => LIKE_A_REQUEST.test(text)),
          )
        : 0
      const heard = queue.splice(index, 1)[0]!
      // A line taken out of turn doesn't continue the held one.
      if (index > 0) held = undefined
      await judgeOnce(judge, heard).catch(error => {
        if (!isListening(session)) return
        logEvent('judge_action_error', { ok: false, message: briefly(error) })
        record({ action: 'error', line: heard.text, reason: briefly(error) })
      })
    }
    queue = []
    isBusy = false
  }

  function dropStale(): void {
    queue = queue.filter(({ text, sinceMs }) => {
      const age_ms = now() - sinceMs
      if (age_ms <= timings.judgeStaleMs) return true
      record({ action: 'skipped_stale', line: text, reason: 'queue_age_exceeded', age_ms })
      return false
    })
  }

  async function judgeOnce(judge: Judge, newest: Heard): Promise<void> {
    const first = held && now() - held.sinceMs <= timings.judgeHoldMs ? held : undefined
    held = undefined
    const heard = first ? { ...newest, text: `${first.text} ${newest.text}`, before: first.before } : newest
    const asked = { line: heard.text, previous_lines: heard.before.map(spokenText) }
    const combined = first !== undefined
    const skipped = reasonToSkip()
    if (skipped) return record({ action: skipped, line: heard.text })
    callTimes.push(now())
    calls++

    const screen = await lookAtScreen()
    if (!isListening(session)) return
    const startedMs = now()
    let verdict: JudgeVerdict
    try {
      verdict = await judge.judge({ ...asked, screen })
      failures = 0
      lastError = null
    } catch (error) {
      if (!isListening(session)) return
      lastError = briefly(error)
      if (++failures >= JUDGE_FAILURES_BEFORE_BACKOFF) gaveUpAt = now()
      return record({
        action: 'judge_error',
        ...asked,
        combined,
        latency_ms: now() - startedMs,
        error: lastError,
      })
    }
    const latency_ms = verdict.latency_ms ?? now() - startedMs
    const { tier, kind, p } = decideJudgeTier(verdict, { combined, bar: await needs.learning.bar() })
    if (!isListening(session)) return

    const { action, outcome } = await act(tier, kind, heard, { ...asked, p, heardAt: heard.heardAt })
    if (!isListening(session)) return
    record({
      action,
      ...asked,
      combined,
      p,
      kind,
      kind_probs: verdict.kind?.probs ?? {},
      needs_screen: verdict.needs_screen ?? null,
      latency_ms,
      model: verdict.model ?? '',
      backend: verdict.backend ?? judge.backend ?? '',
      screen_app: screen?.app ?? null,
      tier,
      outcome: outcome?.slice(0, 200),
    })
  }

  function reasonToSkip(): string | undefined {
    if (isRecent(gaveUpAt, JUDGE_FAILURE_BACKOFF_MS, now())) return 'skipped_backoff'
    callTimes = callTimes.filter(time => isRecent(time, MINUTE_MS, now()))
    return callTimes.length >= timings.judgeMaxPerMin ? 'skipped_cap' : undefined
  }

  async function act(tier: JudgeTier, kind: string, heard: Heard, decision: Decision): Promise<Acted> {
    if (tier === 'hold') held = { ...heard, sinceMs: now() }
    if (tier === 'hold' || tier === 'none') return { action: tier }
    if (needs.judgeDryRun) return { action: `would_${tier}` }
    if (tier === 'job') return actions.job(decision)
    if (tier === 'act') return kind === 'play_pause_media' ? actions.media(decision) : actions.app(decision)
    if (!questions.takeTurn()) return { action: 'answer', outcome: 'busy' }
    const { text, before, heardAt } = heard
    questions.ask({ trigger: `- ${heardAt ?? isoNow()}  ${text}`, before, heardAt, isWhole: true, decision })
    return { action: 'answer', outcome: 'answering' }
  }

  return {
    maybeJudge,
    record,
    dropHeldLine(): void {
      held = undefined
    },
    status: () => ({
      backend: client && !session.settings.privateMode ? client.backend || 'custom' : 'off',
      dryRun: needs.judgeDryRun ?? false,
      calls,
      lastError,
    }),
  }
}
