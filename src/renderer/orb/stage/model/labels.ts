/** The stage's short texts. */
import { MINUTE_MS } from '../../../../lib/base/durations'

const NUMBER_WORDS = 'Zero One Two Three Four Five Six Seven Eight Nine Ten'.split(' ')

export const answersBackLine = (count: number): string =>
  `${NUMBER_WORDS[count] ?? count} ${count === 1 ? 'answer' : 'answers'} came back while you were away.`

export const waitingLabel = (parkedAt: number, now = Date.now()): string =>
  `waiting ${age(now - parkedAt) ?? 'now'}`

export function relativeAgo(at: string | null, now = Date.now()): string {
  const time = Date.parse(at ?? '')
  if (Number.isNaN(time)) return ''
  const passed = age(now - time)
  return passed ? `${passed} ago` : 'just now'
}

/** Such as "claude · sonnet 4.5". */
export function orchestratorLabel(
  engine: { id: string; label: string },
  claudeModel: string | undefined,
  catalog: readonly { id: string; label: string }[],
  chosenModel?: string,
): string {
  const isClaude = engine.id === 'claude'
  const model = chosenModel || (isClaude ? claudeModel : undefined)
  const listed = isClaude ? catalog.find(({ id }) => id === model) : undefined
  return [engine.label.toLowerCase(), listed ? nameWithVersion(listed) : model].filter(Boolean).join(' · ')
}

/** A model's id may end in its release date, which is no version. */
function nameWithVersion(model: { id: string; label: string }): string {
  const name = model.label.toLowerCase()
  const family = name
    .trim()
    .split(/\s/)[0]
    ?.replace(/[^a-z\d]/g, '')
  const digits = family
    ? new RegExp(`(?:^|-)${family}-(\\d+)(?:-(\\d{1,2})(?!\\d))?`).exec(model.id.toLowerCase())
    : null
  const version = digits?.slice(1).filter(Boolean).join('.') ?? ''
  return name.includes(version) ? name : `${name} ${version}`
}

/** Undefined below a minute. */
function age(ms: number): string | undefined {
  const minutes = Math.floor(ms / MINUTE_MS)
  if (minutes < 1) return undefined
  if (minutes < 60) return `${minutes}m`
  return minutes < 24 * 60 ? `${Math.floor(minutes / 60)}h` : `${Math.floor(minutes / (24 * 60))}d`
}
