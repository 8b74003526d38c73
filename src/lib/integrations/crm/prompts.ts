/** The parts of prompts that are about the local CRM. */
import { textForm } from '../../apps/screen/rawValues'
import { sum } from '../../base/statistics'
import {
  type CrmContact,
  daysSinceTouch,
  lastTouch,
  parseDealValue,
  splitTags,
  tally,
  topTags,
} from './contactFields'
import {
  CANONICAL_STATUSES,
  canonicalStatus,
  STATUS_ALIASES,
  type StatusList,
  statusHeat,
  statusLabel,
} from './statuses'

export const buildViewPrompt = (
  request: string,
  { statuses, tags }: { statuses: StatusList; tags: string[] },
) =>
  [
    `You turn a plain-words request into a saved list for a CRM. The user asked: "${request}".`,
    'CRM fields per contact: name, email, company, title, status, deal_size (free text like "$5K/mo"; min_value compares its number), last_contacted (date of the last logged touch), tags (comma list), notes.',
    `Statuses (use these ids only): ${statuses.map(({ id, label }) => `${id} (${label})`).join(', ')}.`,
    `Older words map to them: ${[...STATUS_ALIASES].map(alias => alias.join('->')).join(', ')}.`,
    ...(tags.length > 0 ? [`Common tags: ${tags.join(', ')}.`] : []),
    'Respond with ONLY a JSON object (no prose, no fences) of this exact shape:',
    '{"name": "short title", "filter": {"status": [], "tags": [], "text": "", "company": "", "stale_days": null, "touched_within_days": null, "min_value": null}, "sort": {"by": "last_touch", "dir": "asc"}, "columns": []}',
    'Rules: leave a filter empty ("", [], null) unless the request asks for it. status is any-of; tags must all be present; text words must all appear somewhere in the contact; stale_days N means NO logged touch in the last N days (gone quiet, older than); touched_within_days N means a logged touch IN the last N days (recent: "in the last 2 weeks" = 14); numbers are plain JSON numbers or null; status values must be ids from the list above; sort.by is one of name, company, status, value, last_touch; columns may be [] for the default set.',
  ].join('\n')

/** The counts and the hottest contacts, short enough for any prompt. */
export function crmPromptContext(
  contacts: CrmContact[],
  { statuses = CANONICAL_STATUSES, now = Date.now(), rows = 25 } = {},
): string {
  if (contacts.length === 0) return 'The local CRM has no contacts yet.'
  const all = contacts.map(contact => ({
    contact,
    status: canonicalStatus(contact.status, statuses),
    touch: lastTouch(contact) ?? '',
  }))
  const counts = tally(all.map(({ status }) => status || 'none'))
  const byStatus = [...new Set([...statuses.map(({ id }) => id), ...counts.keys()])]
    .filter(id => counts.has(id))
    .map(id => `${statusLabel(id, statuses)} ${counts.get(id)}`)
  const recent = contacts.filter(contact => (daysSinceTouch(contact, now) ?? Infinity) < 7)
  const untouched = all.filter(({ touch }) => !touch)
  const deals = all
    .filter(({ status }) => status === 'paying')
    .map(({ contact }) => parseDealValue(contact.deal_size) ?? 0)
  const hottest = all
    .sort((a, b) => statusHeat(a.status) - statusHeat(b.status) || b.touch.localeCompare(a.touch))
    .slice(0, rows)

  return [
    `Local CRM: ${contacts.length} contacts. By status: ${byStatus.join(', ')}.`,
    `Touched in the last 7 days: ${recent.length}. Never touched: ${untouched.length}. Paying: ${deals.length} (listed deal value ${sum(deals)}).`,
    `Most common tags: ${topTags(contacts, 12).join(', ') || 'none'}.`,
    `Top ${hottest.length} contacts, hottest first (name | company | status | deal value | last touch | tags):`,
    ...hottest.map(({ contact, status, touch }) =>
      [
        textForm(contact.name || contact.email || `#${textForm(contact.id)}`).slice(0, 60),
        textForm(contact.company).slice(0, 40) || '-',
        statusLabel(status, statuses),
        textForm(contact.deal_size).slice(0, 30) || '-',
        touch || 'never',
        splitTags(contact.tags).slice(0, 4).join(',') || '-',
      ].join(' | '),
    ),
  ].join('\n')
}
