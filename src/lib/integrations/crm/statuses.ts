/** The statuses of contacts in the local CRM. An engine may have its own list, which then replaces the built-in one. */
import { firstOfEach, textForm } from '../../apps/screen/rawValues'
import { listOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'

export type StatusList = readonly { id: string; label: string }[]

export const CANONICAL_STATUSES: StatusList = [
  ...'prospect drafted sent replied silent met proposal paying left lost partner'
    .split(' ')
    .map(id => ({ id, label: capitalizeLabel(id) })),
  { id: 'hold', label: 'On hold' },
]

/** Older words, which stored contacts still carry. */
export const STATUS_ALIASES: ReadonlyMap<string, string> = new Map([
  ['contacted', 'sent'],
  ['emailed', 'sent'],
  ['bounced', 'lost'],
  ['usage_customer', 'paying'],
  ['active_customer', 'paying'],
  ['graduated', 'left'],
  ['churned', 'left'],
  ['strategic_partner', 'partner'],
  ['verbal_yes', 'proposal'],
  ['proposal_drafted', 'proposal'],
])

export const STATUS_ACCENT: ReadonlyMap<string, string> = new Map([
  ['paying', '#34d399'],
  ['partner', '#6366f1'],
  ['proposal', '#f0a13a'],
  ['met', '#f0a13a'],
  ['replied', '#38bdf8'],
])

export const FUNNEL_IDS = 'prospect drafted sent replied silent met proposal paying'.split(' ')

const STATUS_HEAT = 'paying partner proposal met replied sent drafted silent prospect hold left lost'.split(
  ' ',
)

/** Accepts an id, an older word or a label. An unknown word stays, in lower case. */
export function canonicalStatus(raw: unknown, statuses = CANONICAL_STATUSES): string {
  const word = textForm(raw).trim().toLowerCase()
  if (!word || statuses.some(({ id }) => id === word)) return word
  return STATUS_ALIASES.get(word) ?? statuses.find(({ label }) => label.toLowerCase() === word)?.id ?? word
}

export const statusLabel = (id: string, statuses = CANONICAL_STATUSES): string =>
  statuses.find(status => status.id === id)?.label ??
  (capitalizeLabel(id.replaceAll('_', ' ').trim()) || 'No status')

/** The hottest status has the lowest number. Unknown ones come after the active ones. */
export const statusHeat = (id: string): number =>
  STATUS_HEAT.includes(id) ? STATUS_HEAT.indexOf(id) : STATUS_HEAT.indexOf('hold') - 0.5

/** Null if the engine's output has no usable status. */
export function normalizeStatusList(output: unknown): StatusList | null {
  const statuses = listOf(Array.isArray(output) ? output : recordOf(output).statuses).flatMap(raw => {
    const given = typeof raw === 'string' ? { id: raw } : recordOf(raw)
    const id = trimmedTextOf(given.id).toLowerCase()
    const label = trimmedTextOf(given.label).slice(0, 40) || statusLabel(id)
    return /^[a-z0-9_-]{1,40}$/.test(id) ? { id, label } : []
  })
  return statuses.length > 0 ? firstOfEach(statuses, ({ id }) => id) : null
}
