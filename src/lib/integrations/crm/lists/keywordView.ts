/**
 * Turns plain words into a saved list, without a model. Each step removes its phrase from the text, so their order
 * matters.
 */
import { capitalizeLabel } from '../../../base/text/capitalizeLabel'
import { lineStart } from '../../../base/text/plainText'
import { AMOUNT, parseDealValue } from '../contactFields'
import { CANONICAL_STATUSES, STATUS_ALIASES, type StatusList } from '../statuses'
import { type CrmView, normalizeView, OPEN_FILTER, type ViewFilter } from './savedList'

export const LONGEST_REQUEST = 300

const STATUS_WORDS = new Map([
  ['paying', 'paying,payers,payer,customers,customer,paid,subscribers'],
  ['partner', 'partners,partner,partnerships'],
  ['proposal', 'proposal,proposals,verbal yes'],
  ['met', 'met,meetings,meeting,had a call'],
  ['replied', 'replied,replies,reply,responded,wrote back'],
  ['sent', 'sent,emailed,contacted,reached out,outreach'],
  ['drafted', 'drafted,drafts,draft'],
  ['silent', 'silent,no reply,never replied'],
  ['prospect', 'prospect,prospects,leads,lead'],
  ['left', 'left,churned,cancelled,canceled,graduated'],
  ['lost', 'lost,dead,bounced'],
  ['hold', 'on hold,hold,paused'],
])

const STOPWORDS = new Set(
  `a an the of to in on for and or with who whom that which is are was were be been my our me us all every any list
  lists make show give find get people contacts contact everyone everybody anyone those these them there here please new
  saved view filter by from than more less over under above below about at least most have has had not no days day weeks
  week months month touch touched since last quiet gone went stale sorted sort order first top`.split(/\s+/),
)

const OLDEST_FIRST = { by: 'last_touch', dir: 'asc' } as const
const SORTS: [RegExp, CrmView['sort']][] = [
  [/\b(?:biggest|largest|highest value|most valuable|by value|by deal)\b/, { by: 'value', dir: 'desc' }],
  [/\b(?:oldest|longest|least recent)\b/, OLDEST_FIRST],
  [/\b(?:newest|latest|most recent|recently)\b/, { by: 'last_touch', dir: 'desc' }],
  [/\b(?:by name|alphabetical|a-z)\b/, { by: 'name', dir: 'asc' }],
]

const DAYS_IN: Record<string, number> = { day: 1, week: 7, month: 30 }
const NEGATION = "no|not|never|without|(?:haven|hasn|didn)['’]?t"
const ENDS_NEGATED = new RegExp(String.raw`\b(?:${NEGATION})\s+$`)
const STALE_BEFORE = new RegExp(
  String.raw`\b(?:${NEGATION}|quiet|stale|untouched|silent)\b|\b(?:older than|more than|over|for|since)\s+$`,
)
const STALE_AFTER = /^\s*(?:or more|plus|\+|ago)/
const RECENT_BEFORE = /\b(?:last|past|within|recent|recently|in)\s+(?:the )?(?:last |past )?$/
const MONEY = new RegExp(
  String.raw`(?:\b(?:over|above|more than|at least|worth|min(?:imum)?(?: value)?)|>=?)\s*\$?\s*${AMOUNT}`,
)
const TAG = /(?:\btagged|\btag|#)\s*([a-z0-9][\w-]*)/g
const COMPANY =
  /\b(?:at(?!\s+least\b)|from|company)\s+([a-z0-9][a-z0-9&.' -]{0,40}?)(?=\s*[,;]|\s(?:with|who|that|sorted|by|over|above|worth|tagged|and|no|in|for|biggest|largest|oldest|newest)\b|\s*$)/
const LEAD_IN =
  /^(?:please\s+)?(?:(?:make|build|create|give me|show me|show|find|get)\b\s*)?(?:me\s+)?(?:a\s+)?(?:new\s+)?(?:(?:list|view)\b\s*)?(?:(?:of|for|with)\b\s*)?/i

/** Null only if the words name more tags than a list may have. */
export function keywordView(
  words: string,
  { tags: knownTags = [], statuses = CANONICAL_STATUSES }: { tags?: string[]; statuses?: StatusList } = {},
): CrmView | null {
  const request = lineStart(words, LONGEST_REQUEST)
  const filter: ViewFilter = structuredClone(OPEN_FILTER)
  // Removes the comma of "10,000", which would end the amount.
  let text = ` ${request.toLowerCase().replace(/(?<=\d),(?=\d{3}\b)/g, '')} `
  const consume = (phrase: string | RegExp) => {
    text = text.replaceAll(phrase, ' ')
  }

  const span = timeSpanIn(text)
  if (span) {
    filter[span.condition] = span.days
    consume(span.phrase)
  }
  const isQuiet = /\bquiet\b/.test(text)

  const [money] = MONEY.exec(text) ?? []
  if (money) {
    filter.min_value = parseDealValue(money)
    consume(money)
  }

  filter.tags = [...text.matchAll(TAG)].map(([, tag]) => tag!)
  consume(TAG)

  const [atCompany, company = ''] = COMPANY.exec(text) ?? []
  filter.company = company.trim()
  if (atCompany) consume(atCompany)

  let sort = SORTS.find(([cue]) => cue.test(text))?.[1]

  for (const { word, id } of statusWords(statuses)) {
    const pattern = new RegExp(String.raw`(?<!\w)${word.replace(/[^\w\s]/g, '\\$&')}(?!\w)`, 'g')
    const isWanted = [...text.matchAll(pattern)].some(({ index }) => !ENDS_NEGATED.test(text.slice(0, index)))
    if (isWanted) filter.status.push(id)
    consume(pattern)
  }

  if (isQuiet) {
    if (filter.status.length === 0) filter.status.push('sent')
    if (!span) filter.stale_days = 7
    sort ??= OLDEST_FIRST
  }

  const leftovers = text.split(/[^a-z0-9-]+/).filter(word => !/^\d*$/.test(word) && !STOPWORDS.has(word))
  filter.tags.push(...leftovers.filter(word => knownTags.includes(word)))
  const hasCondition = span || money || atCompany || filter.status.length > 0 || filter.tags.length > 0
  if (!hasCondition) filter.text = leftovers.join(' ')

  const name = capitalizeLabel(request.replace(LEAD_IN, '') || request || 'New list').slice(0, 60)
  return normalizeView({ name, filter, sort }, statuses)
}

/** "30 days" alone could mean "for" or "within" 30 days, so it counts as neither. */
function timeSpanIn(text: string) {
  const counted = /(?<count>\d+)\s*(?<plus>\+)?\s*(?<unit>day|week|month)s?\b/.exec(text)
  const found =
    counted ?? /\b(?:(?:this|last|past|a|one)\s+(?<unit>day|week|month)|today|yesterday)\b/.exec(text)
  if (!found) return undefined
  const { count = 1, plus, unit = 'day' } = found.groups!
  const [phrase] = found
  const before = text.slice(0, found.index).slice(-40)
  const after = text.slice(found.index + phrase.length).slice(0, 12)
  const isStale = plus || STALE_BEFORE.test(before) || STALE_AFTER.test(after)
  if (!isStale && counted && !RECENT_BEFORE.test(before)) return undefined
  const condition = isStale ? 'stale_days' : 'touched_within_days'
  return { phrase, condition, days: Number(count) * DAYS_IN[unit]! } as const
}

/** Longest first, so that "no reply" is found before "reply". */
const statusWords = (statuses: StatusList) =>
  statuses
    .flatMap(({ id, label }) => {
      const older = [...STATUS_ALIASES].filter(([, status]) => status === id)
      const words = [id, label.toLowerCase(), ...(STATUS_WORDS.get(id)?.split(',') ?? [])]
      return [...words, ...older.map(([word]) => word.replaceAll('_', ' '))].map(word => ({ word, id }))
    })
    .sort((a, b) => b.word.length - a.word.length)
