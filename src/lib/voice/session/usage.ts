/** What the backend knows of a person's conversations: which still count as open, and what all have cost. */
import type { VoiceCreditUsage } from '../../../types'
import type { ApiJson } from '../../backend/apiJson'
import { type Fields, finiteNumber, listOf, recordOf, textOf, timestampOf } from '../../base/json/fields'
import { sum } from '../../base/statistics'
import type { AccountForRequest } from './broker'

export interface VoiceUsageNeeds {
  apiJson: ApiJson
  mainAccountForRequest: AccountForRequest
  getConfigPayloadAsync(options: { includeCli: false }): ReturnType<AccountForRequest>
}

type UsageRow = VoiceCreditUsage['recent'][number]

const VOICE_OPEN_SESSION_STATUSES = new Set(['creating', 'active', 'closing'])
/** The live figures already include these rows of the history. */
const LIVE_BILLING_MODES = new Set(['live_reserve', 'live_settlement_refund'])
const CLOCK_SKEW_MS = 60_000
const RECENT_ROWS = 6

export async function checkVoiceFinalization(needs: VoiceUsageNeeds, sinceMs: unknown) {
  try {
    const { backendUrl, authToken: token } = await needs.mainAccountForRequest()
    const usage = await needs.apiJson(backendUrl, '/api/live/usage', { token, timeoutMs: 8000 })
    return { ok: true, open: countOpenVoiceSessions(usage, sinceMs) } as const
  } catch {
    return { ok: false } as const
  }
}

function countOpenVoiceSessions(usage: unknown, sinceMs: unknown): number {
  const since = finiteNumber(sinceMs) ?? 0
  const floor = since > 0 ? since - CLOCK_SKEW_MS : -Infinity
  const isEarlier = (row: Fields) => Date.parse(textOf(row.createdAt)) < floor
  return listOf(recordOf(usage).recent)
    .map(recordOf)
    .filter(row => VOICE_OPEN_SESSION_STATUSES.has(textOf(row.status)) && !isEarlier(row)).length
}

export const unknownUsage = (error: string): VoiceCreditUsage => ({
  ok: false,
  sessions: 0,
  credits: 0,
  reservedCredits: 0,
  accountingIncompleteSessions: 0,
  latestAt: null,
  recent: [],
  error,
})

export async function buildVoiceCreditUsage(needs: VoiceUsageNeeds): Promise<VoiceCreditUsage> {
  const { backendUrl, authToken: token } = await needs.getConfigPayloadAsync({ includeCli: false })
  if (!token) return unknownUsage('Sign in to Nuvro to view voice usage.')
  const read = (route: string) =>
    needs.apiJson(backendUrl, route, { token, timeoutMs: 10_000 }).then(
      value => ({ value }),
      () => undefined,
    )
  const [history, liveUsage] = await Promise.all([
    read('/api/credits/history?limit=200'),
    read('/api/live/usage'),
  ])

  const live = recordOf(liveUsage?.value)
  const earlier = listOf(history?.value).map(recordOf).filter(isEarlierVoiceRow)
  const charges = earlier.filter(({ type }) => type === 'usage')
  const madeAt = (row: UsageRow) => timestampOf(recordOf(row).createdAt)
  const recent = [...listOf<UsageRow>(live.recent), ...charges.slice(0, RECENT_ROWS).map(usageRowOf)]
    .sort((a, b) => madeAt(b) - madeAt(a))
    .slice(0, RECENT_ROWS)
  const error = !liveUsage
    ? 'GPT Live usage is unavailable. The backend must include voice accounting.'
    : !history && 'Earlier voice usage could not be loaded.'
  return {
    ok: !error,
    sessions: charges.length + figure(live.sessions),
    credits: Math.max(0, sum(earlier.map(({ amount }) => -figure(amount)))) + figure(live.credits),
    reservedCredits: figure(live.reservedCredits),
    accountingIncompleteSessions: figure(live.accountingIncompleteSessions),
    latestAt: recent[0]?.createdAt || null,
    recent,
    ...(error && { error }),
  }
}

const figure = (value: unknown): number => finiteNumber(value) ?? 0

function isEarlierVoiceRow({ type, description, metadata }: Fields): boolean {
  const { source, billing_mode } = recordOf(metadata)
  return (
    !LIVE_BILLING_MODES.has(textOf(billing_mode)) &&
    (source === 'realtime_voice_session' || /realtime voice session/i.test(textOf(description))) &&
    (type === 'usage' || type === 'refund')
  )
}

function usageRowOf(charge: Fields, index: number): UsageRow {
  const metadata = recordOf(charge.metadata)
  return {
    id: String(charge.id || charge.created_at || `voice-${index}`),
    amount: figure(charge.amount),
    description: textOf(charge.description) || 'Realtime voice session',
    createdAt: textOf(charge.created_at),
    model: textOf(metadata.model) || null,
    billingMode: textOf(metadata.billing_mode) || null,
    reserveCredits: finiteNumber(metadata.reserve_credits),
    dailyCreditLimit: finiteNumber(metadata.daily_credit_limit),
    dailyCreditsSpentBefore: finiteNumber(metadata.daily_credits_spent_before),
  }
}
