/** The messages to and from the helper program: one JSON object per line. */
import type { Readable } from 'node:stream'
import { type Fields, numberOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { readJsonLines } from '../../base/process/readLines'
import { ANSWER_MAX_TOKENS, ANSWER_TEMPERATURE, ANSWER_TOP_P } from '../knobs/limits'

const KEPT_ERROR_CHARS = 1000

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

export interface AnswerRequest {
  messages: ModelMessage[]
  maxTokens?: number
  onDelta?: (text: string) => void
}

/** The last event of a request. */
export interface ModelAnswer {
  text: string
  tokens: number
  tokens_per_sec?: number
  seconds?: number
  /** `length` when the token limit ended it. */
  finish?: string
  /** True when a cancel ended it. */
  stopped?: boolean
}

export const answerFields = ({ messages, maxTokens = ANSWER_MAX_TOKENS }: AnswerRequest) => ({
  messages,
  max_tokens: maxTokens,
  temperature: ANSWER_TEMPERATURE,
  top_p: ANSWER_TOP_P,
})

export const modelAnswerOf = (event: Fields): ModelAnswer => ({
  text: textOf(event.text),
  tokens: numberOf(event.tokens) ?? 0,
  tokens_per_sec: numberOf(event.tokens_per_sec) ?? undefined,
  seconds: numberOf(event.seconds) ?? undefined,
  finish: textOf(event.finish) || undefined,
  stopped: event.stopped === true,
})

/** Skips other lines, as libraries print there too. */
export const readEvents = (output: Readable, take: (event: Fields) => void): void =>
  readJsonLines(output, event => isRecord(event) && take(event))

/** Returns a function that reads the last line so far. */
export function keepLastLine(errors: Readable): () => string {
  let tail = ''
  errors.setEncoding('utf8').on('data', (text: string) => {
    tail = (tail + text).slice(-KEPT_ERROR_CHARS)
  })
  return () => tail.trim().split('\n').at(-1) ?? ''
}
