/**
 * What an engine's long and noisy failure comes down to. A failure with a class is the provider's, not the member's: it
 * decides retries and deferrals, and never counts against a target.
 */
export const DEVIN_TRANSPORT_OUTAGE = 'devin_transport_outage'
export const CODEX_TRANSPORT_OUTAGE = 'codex_transport_outage'
export const RATE_LIMIT = 'rate_limit'

export const FAILURE_CLASSES = [DEVIN_TRANSPORT_OUTAGE, CODEX_TRANSPORT_OUTAGE, RATE_LIMIT] as const
export type FailureClass = (typeof FAILURE_CLASSES)[number]

/** The first that fits wins. */
const RULES: { name: FailureClass; engine?: string; sign: RegExp }[] = [
  { name: DEVIN_TRANSPORT_OUTAGE, engine: 'devin', sign: /^Connection error(,|$)/im },
  {
    name: CODEX_TRANSPORT_OUTAGE,
    engine: 'codex',
    sign: /workspace routing discovery failed|failed to refresh available models:\s*Connection failed/i,
  },
  { name: RATE_LIMIT, sign: /rate.?limit/i },
]

const LOG_NOISE = /^(\d{4}-\d\d-\d\dT\S+\s+(INFO|DEBUG|TRACE)\b|(INFO|DEBUG|TRACE)\s+\w+:)/
const RESET_PHRASE = /resets?\s+in\s+(?:about\s+|~\s*)?(\d+)\s*(second|minute)/i

export function classifyAgentFailure(engine: unknown, errorText: unknown): FailureClass | null {
  const text = asText(errorText)
  return RULES.find(rule => (!rule.engine || rule.engine === engine) && rule.sign.test(text))?.name ?? null
}

/** The last line that isn't logging: it stands closest to the failure. */
export function compactAgentErrorReason(error: unknown, max = 240): string {
  const lines = asText(error)
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
  const telling = lines.findLast(line => !LOG_NOISE.test(line)) ?? lines.at(-1) ?? ''
  return telling.replace(/\s+/g, ' ').slice(0, max)
}

export const rateLimitResetSeconds = (errorText: unknown): number | null =>
  secondsNamedBy(RESET_PHRASE, asText(errorText))

/** For a phrase that captures a number and its unit, minutes or seconds. */
export function secondsNamedBy(phrase: RegExp, text: string): number | null {
  const [, count, unit] = phrase.exec(text) ?? []
  return unit ? Number(count) * (/^m/i.test(unit) ? 60 : 1) : null
}

function asText(value: unknown): string {
  try {
    return String(value ?? '')
  } catch {
    // A record from JSON may have a field named `toString`.
    return ''
  }
}
