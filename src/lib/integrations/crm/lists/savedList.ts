/**
 * A saved list is a filter over the contacts. Anybody may write the file, so one with any error is refused as a whole.
 */
import { isPresent, textForm } from '../../../apps/screen/rawValues'
import { messageOf } from '../../../base/errors'
import { type Fields, numberOf, oneOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { lineStart } from '../../../base/text/plainText'
import { type CrmContact, daysSinceTouch, parseDealValue, searchableTexts, splitTags } from '../contactFields'
import { CANONICAL_STATUSES, canonicalStatus, type StatusList } from '../statuses'

export const VIEW_COLUMNS = ['name', 'company', 'status', 'value', 'last_touch', 'tags', 'fit'] as const
export type ViewColumn = (typeof VIEW_COLUMNS)[number]

export interface ViewFilter {
  /** A contact must have one of these. */
  status: string[]
  /** A contact must have all of these. */
  tags: string[]
  text: string
  company: string
  stale_days: number | null
  touched_within_days: number | null
  min_value: number | null
}

/** The content of a list's file. */
export interface CrmView {
  name: string
  filter: ViewFilter
  sort: { by: ViewColumn; dir: 'asc' | 'desc' }
  /** If empty, the table shows its default columns. */
  columns: ViewColumn[]
}

export interface SavedList extends CrmView {
  slug: string
  source: 'file' | 'starter'
}

const MOST_TAGS = 20

export const OPEN_FILTER: Readonly<ViewFilter> = {
  status: [],
  tags: [],
  text: '',
  company: '',
  stale_days: null,
  touched_within_days: null,
  min_value: null,
}

export const STARTER_VIEWS: readonly SavedList[] = [
  {
    slug: 'paying',
    source: 'starter',
    name: 'Paying',
    filter: { ...OPEN_FILTER, status: ['paying'] },
    sort: { by: 'value', dir: 'desc' },
    columns: [],
  },
  {
    slug: 'gone-quiet',
    source: 'starter',
    name: 'Gone quiet',
    filter: { ...OPEN_FILTER, status: ['sent'], stale_days: 7 },
    sort: { by: 'last_touch', dir: 'asc' },
    columns: [],
  },
]

/** A file replaces the starter list with the same slug. */
export const mergeViews = (files: readonly SavedList[]): SavedList[] => [
  ...STARTER_VIEWS.filter(starter => !files.some(({ slug }) => slug === starter.slug)),
  ...files,
]

export const slugify = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, 60)
    .replace(/-$/, '')

export function contactMatchesFilter(
  filter: ViewFilter,
  contact: CrmContact,
  now: number,
  statuses = CANONICAL_STATUSES,
): boolean {
  const { status, tags, text, company, stale_days, touched_within_days, min_value } = filter
  const age = () => daysSinceTouch(contact, now) ?? Infinity
  const holds = (haystack: string, part: string) => haystack.toLowerCase().includes(part.toLowerCase())
  return (
    (status.length === 0 || status.includes(canonicalStatus(contact.status, statuses))) &&
    tags.every(tag => splitTags(contact.tags).includes(tag)) &&
    holds(textForm(contact.company), company) &&
    (text.match(/\S+/g) ?? []).every(word => holds(searchableTexts(contact).join(' \n '), word)) &&
    (stale_days === null || age() >= stale_days) &&
    (touched_within_days === null || Math.floor(age()) <= touched_within_days) &&
    (min_value === null || (parseDealValue(contact.deal_size) ?? -1) >= min_value)
  )
}

export function validateView(
  raw: unknown,
  statuses = CANONICAL_STATUSES,
): { view: CrmView; error?: undefined } | { view?: undefined; error: string } {
  try {
    const fields = fieldsOf(raw, ['name', 'filter', 'sort', 'columns'], 'not a JSON object', 'field')
    const name = lineStart(fields.name, 80) || fail('needs a "name"')
    const filter = readFilter(fields.filter ?? {}, statuses)
    const sort = readSort(fields.sort ?? {})
    const columns = listIn(fields, 'columns').map(
      column => oneOf(VIEW_COLUMNS, column) ?? fail(`unknown column ${shown(column)}`),
    )
    return { view: { name, filter, sort, columns: [...new Set(columns)] } }
  } catch (error) {
    return { error: messageOf(error) }
  }
}

export const normalizeView = (raw: unknown, statuses?: StatusList): CrmView | null =>
  validateView(raw, statuses).view ?? null

function readFilter(raw: unknown, statuses: StatusList): ViewFilter {
  const fields = fieldsOf(raw, Object.keys(OPEN_FILTER), '"filter" must be an object', 'filter')
  const status = wordsIn(fields, 'status', word => {
    const id = canonicalStatus(word, statuses)
    return statuses.some(known => known.id === id) ? id : fail(`unknown status "${shown(word)}"`)
  })
  const tags = wordsIn(fields, 'tags', tag => tag.trim().toLowerCase())
  if (tags.length > MOST_TAGS) fail('too many tags')
  return {
    status,
    tags,
    text: textIn(fields, 'text', 120),
    company: textIn(fields, 'company', 80),
    stale_days: amountIn(fields, 'stale_days', Math.floor),
    touched_within_days: amountIn(fields, 'touched_within_days', Math.floor),
    min_value: amountIn(fields, 'min_value'),
  }
}

function readSort(raw: unknown): CrmView['sort'] {
  const { by, dir } = fieldsOf(raw, ['by', 'dir'], '"sort" must be an object', 'sort field')
  return {
    by: oneOf(VIEW_COLUMNS, by ?? 'status') ?? fail(`can't sort by ${shown(by)}`),
    dir: oneOf(['asc', 'desc'], dir ?? 'asc') ?? fail('sort "dir" must be asc or desc'),
  }
}

function fieldsOf(raw: unknown, keys: string[], noObject: string, kindOfKey: string): Fields {
  if (!isRecord(raw)) fail(noObject)
  const unknown = Object.keys(raw).find(key => !keys.includes(key))
  return unknown === undefined ? raw : fail(`unknown ${kindOfKey} ${unknown}`)
}

function listIn(fields: Fields, key: string): unknown[] {
  const list = fields[key] ?? []
  return Array.isArray(list) ? list : fail(`"${key}" must be a list`)
}

function wordsIn(fields: Fields, key: string, read: (word: string) => string): string[] {
  const words = listIn(fields, key).flatMap(word => {
    if (typeof word !== 'string') fail(`"${key}" must hold words`)
    return word.trim() ? read(word) : []
  })
  return [...new Set(words)]
}

function textIn(fields: Fields, key: string, limit: number): string {
  const text = fields[key] ?? ''
  return typeof text === 'string' ? text.trim().slice(0, limit) : fail(`"${key}" must be text`)
}

function amountIn(fields: Fields, key: string, round = (amount: number) => amount): number | null {
  if (!isPresent(fields[key])) return null
  const amount = numberOf(fields[key]) ?? -1
  return amount >= 0 ? round(amount) : fail(`"${key}" must be a number of 0 or more, or null`)
}

const shown = (value: unknown) => textForm(value).slice(0, 40)

function fail(reason: string): never {
  throw new Error(reason)
}
