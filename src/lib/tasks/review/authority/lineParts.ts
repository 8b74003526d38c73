/** The small forms of which authority lines are made: `key=value; key=value`. */
import { numberOf, textOf } from '../../../base/json/fields'
import { joinParts } from '../../../teamHub/model/shared/text'
import type { Check, Freshness } from './packet'

type Value = string | boolean | null | undefined

export const lineOf = (...parts: (string | false | undefined)[]): string => joinParts(parts, '; ')

/** In the given order, without empty and unknown values; `false` stays. */
export const pairs = (values: Record<string, Value>): string =>
  lineOf(...Object.entries(values).map(([key, value]) => (value ?? '') !== '' && `${key}=${value}`))

export const formatPreflightFreshness = (freshness?: Freshness): string =>
  formatDecisionPreflightFreshness(freshness, undefined)

export const formatDecisionPreflightFreshness = (freshness: Freshness | undefined, state?: string): string =>
  pairs({
    freshness: freshnessLabel(freshness, state),
    remaining: secondsLeft(freshness),
    expires: textOf(freshness?.expiresAt),
  })

export function formatHumanRunway(freshness: Freshness | undefined, state?: string): string {
  const [label, left] = [freshnessLabel(freshness, state), secondsLeft(freshness)]
  return (label || left) && joinParts([label || 'unknown', left], '/')
}

export function checkStatus(check?: Check): string {
  if (!check) return 'missing'
  const verdict = [check.approved, check.complete, check.valid].find(flag => typeof flag === 'boolean')
  if (verdict === undefined) return check.status || 'unknown'
  return verdict ? 'pass' : 'blocked'
}

export const receiptLabel = (path?: string): string =>
  path?.replace(/^.*?\/(?=nuvro\/runs\/)/s, '') || 'no receipt'

export const stripFence = (text = ''): string =>
  textOf(text)
    .replace(/```(?:text)?/g, '')
    .trim()
    .replace(/\s+/g, ' ')

/** Fresh proof is of no use while the decision waits for a refresh. */
const freshnessLabel = (freshness: Freshness | undefined, state?: string): string =>
  state === 'hold-for-refresh' && freshness?.status === 'fresh' ? 'notAskable' : textOf(freshness?.status)

const secondsLeft = (freshness?: Freshness): string =>
  numberOf(freshness?.remainingSeconds) === null ? '' : `${freshness?.remainingSeconds}s`
