/** Short questions to the model, only through the warm helper. They never fail and never exceed their time limit. */
import { within } from '../../base/async/within'
import { messageOf } from '../../base/errors'
import { type EarlierTurn, intentCheckMessages, readIntent } from '../knobs/intentCheck'
import * as limits from '../knobs/limits'
import { privateCheckMessages, readPrivateVerdict } from '../knobs/privateCheck'
import {
  draftSentences,
  readReasonVerdict,
  readYesNo,
  reasonCheckMessages,
  reasonVerifyMessages,
} from '../knobs/reasonCheck'
import type { ModelMessage } from './protocol'
import type { WarmHelper } from './warmHelper'

export interface CheckOutcome {
  outcome: 'checked' | 'empty' | 'not-ready' | 'unclear' | 'error' | 'slow'
  ms: number
  /** The part of the time spent in the helper. */
  checkSeconds?: number
  error?: string
}

interface Question<Value> {
  messages: ModelMessage[]
  maxTokens: number
  /** Null if the answer is no verdict. */
  read(answer: string): Value | null
}

type Verdict<Value> = Omit<CheckOutcome, 'ms'> & { value: Value | null }

export interface ChecksNeeds {
  warm: WarmHelper
  isReady: () => Promise<boolean>
  now: () => number
}

export type Checks = ReturnType<typeof createChecks>

const EMPTY: CheckOutcome = { outcome: 'empty', ms: 0 }

export function createChecks({ warm, isReady, now }: ChecksNeeds) {
  async function ask<Value>({ messages, maxTokens, read }: Question<Value>): Promise<Verdict<Value>> {
    if (!(await isReady())) return { value: null, outcome: 'not-ready' }
    const helper = warm.startWarm()
    if (!helper) return { value: null, outcome: 'error' }
    await helper.ready
    const { text, seconds } = await helper
      .send({ messages, max_tokens: maxTokens, temperature: limits.CHECK_TEMPERATURE })
      .finally(() => warm.touch(helper))
    const value = read(text)
    return value === null
      ? { value, outcome: 'unclear' }
      : { value, outcome: 'checked', checkSeconds: seconds }
  }

  /** A slow check runs on after its limit, which at least warms the helper for the next. */
  async function check<Value>(question: Question<Value>, timeoutMs: number) {
    const startedAt = now()
    const verdict: Verdict<Value> = await within(timeoutMs, ask(question)).then(
      answered => answered ?? { value: null, outcome: 'slow' },
      failure => ({ value: null, outcome: 'error', error: messageOf(failure).slice(0, 300) }),
    )
    return { ...verdict, ms: now() - startedAt }
  }

  return {
    /** The message passes unless there is a clear verdict in time. */
    async checkPrivate(
      text: string,
      { timeoutMs = limits.CHECK_TIMEOUT_MS } = {},
    ): Promise<CheckOutcome & { private: boolean; warm: boolean }> {
      const wasWarm = warm.warmState().ready
      if (!text.trim()) return { ...EMPTY, private: false, warm: wasWarm }
      const { value, ...outcome } = await check(
        {
          messages: privateCheckMessages(text),
          maxTokens: limits.CHECK_MAX_TOKENS,
          read: readPrivateVerdict,
        },
        timeoutMs,
      )
      const isWarm = outcome.outcome === 'slow' ? warm.warmState().ready : wasWarm
      return { ...outcome, private: value === true, warm: isWarm }
    },

    async checkIntent(
      text: string,
      { timeoutMs = limits.INTENT_TIMEOUT_MS, earlier }: { timeoutMs?: number; earlier?: EarlierTurn } = {},
    ) {
      if (!text.trim()) return { ...EMPTY, intent: null }
      const { value: intent, ...outcome } = await check(
        {
          messages: intentCheckMessages(text, earlier),
          maxTokens: limits.INTENT_MAX_TOKENS,
          read: readIntent,
        },
        timeoutMs,
      )
      return { ...outcome, intent }
    },

    /** `added` lists the sentences, from 0, with a reason that the request doesn't give. Null without a verdict. */
    async checkReason(
      request: string,
      body: string,
      { timeoutMs = limits.REASON_TIMEOUT_MS } = {},
    ): Promise<CheckOutcome & { added: number[] | null }> {
      const startedAt = now()
      const sentences = draftSentences(body)
      if (sentences.length === 0) return { ...EMPTY, added: [] }
      const { value: flagged, ...outcome } = await check(
        {
          messages: reasonCheckMessages(request, body),
          maxTokens: limits.REASON_MAX_TOKENS,
          read: answer => readReasonVerdict(answer, sentences.length),
        },
        timeoutMs,
      )

      const added: number[] = []
      for (const index of flagged ?? []) {
        const msLeft = timeoutMs - (now() - startedAt)
        const messages = reasonVerifyMessages(request, sentences[index]!)
        const secondLook = { messages, maxTokens: limits.REASON_VERIFY_MAX_TOKENS, read: readYesNo }
        if (msLeft <= 0 || !(await check(secondLook, msLeft)).value) added.push(index)
      }
      return { ...outcome, added: flagged && added, ms: now() - startedAt }
    },
  }
}
