/** Answers that arrived while the person was busy or elsewhere. They outlive the stage, in the window's storage. */
import * as z from 'zod/mini'
import { DAY_MS } from '../../lib/base/durations'
import { listOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import { windowStorage } from '../windowStorage'

const parkedAnswer = z.object({
  contextKey: z.optional(z.string()),
  id: z.string(),
  label: z.string(),
  lines: z.array(z.string()),
  parkedAt: z.number(),
  offerGo: z.optional(z.boolean()),
})

export type ParkedAnswer = z.infer<typeof parkedAnswer>

const MAX_PARKED = 10
const KEPT_MS = 2 * DAY_MS

const listeners = new Set<() => void>()

/** Returns the function that stops listening. */
export function onParkedChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

const keyOf = (contextKey: string) => `tarquen.dovuvuru.parked.${contextKey}`

/** `known` is used if nothing is stored. */
export function readParkedAnswers(
  contextKey: string,
  now: number,
  known: readonly ParkedAnswer[] = [],
): readonly ParkedAnswer[] {
  const stored = windowStorage.read(keyOf(contextKey))
  if (stored === null) return known
  return listOf(jsonOf(stored))
    .flatMap(entry => parkedAnswer.safeParse(entry).data ?? [])
    .filter(answer => (answer.contextKey ?? contextKey) === contextKey && answer.parkedAt > now - KEPT_MS)
    .slice(-MAX_PARKED)
}

/** Returns the answers that were stored. */
export function writeParkedAnswers(contextKey: string, answers: readonly ParkedAnswer[]): ParkedAnswer[] {
  const kept = answers.slice(-MAX_PARKED)
  windowStorage.write(keyOf(contextKey), JSON.stringify(kept))
  for (const listener of listeners) listener()
  return kept
}
