import { expect, test } from 'vitest'
import { parseDealValue } from '../contactFields'
import { keywordView } from './keywordView'
import { contactMatchesFilter, OPEN_FILTER, validateView } from './savedList'

test.each([
  ['replied in the last 2 weeks', { status: ['replied'], touched_within_days: 14 }],
  ['tagged partner, gone quiet', { tags: ['partner'], status: ['sent'], stale_days: 7 }],
  ['not contacted this month', { stale_days: 30 }],
  ['30+ days', { stale_days: 30 }],
  ['customers over $10k', { status: ['paying'], min_value: 10_000 }],
  ['worth $10,000', { min_value: 10_000 }],
  ['people at acme corp who replied', { company: 'acme corp', status: ['replied'] }],
  ['no reply', { status: ['silent'] }],
  ['vip leads in stage two', { status: ['prospect'], tags: ['vip'] }],
  ['metal roofers', { text: 'metal roofers' }],
  ['show me all people', {}],
])('the words "%s"', (words, filter) => {
  expect(keywordView(words, { tags: ['vip'] })?.filter).toEqual({ ...OPEN_FILTER, ...filter })
})

test.each([
  ['please make me a list of biggest customers', 'Biggest customers', 'value'],
  ['former customers gone quiet', 'Former customers gone quiet', 'last_touch'],
])('"%s" gets a name and an order', (words, name, by) => {
  expect(keywordView(words)).toMatchObject({ name, sort: { by } })
})

test.each([
  [{ colour: 'red' }, 'unknown field colour'],
  [{ name: ' ' }, 'needs a "name"'],
  [{ filter: { city: 'Oslo' } }, 'unknown filter city'],
  [{ filter: { status: 'sent' } }, '"status" must be a list'],
  [{ filter: { status: ['constructor'] } }, 'unknown status "constructor"'],
  [{ filter: { stale_days: '7' } }, '"stale_days" must be a number of 0 or more, or null'],
  [{ sort: { by: 'email' } }, "can't sort by email"],
  [{ columns: ['phone'] }, 'unknown column phone'],
])('a list with %j is refused whole', (fields, error) => {
  expect(validateView({ name: 'Mine', ...fields })).toEqual({ error })
})

test('older words and labels are stored as ids', () => {
  const { view } = validateView({ name: 'Mine', filter: { status: ['Contacted', 'On hold', 'sent'] } })
  expect(view?.filter.status).toEqual(['sent', 'hold'])
})

test.each([
  [{ stale_days: 7 }, {}, true],
  [{ stale_days: 7 }, { last_contacted: '2026-03-03' }, true],
  [{ stale_days: 7 }, { last_contacted: '2026-03-04' }, false],
  [{ touched_within_days: 0 }, { last_contacted: '2026-03-10 09:00' }, true],
  [{ touched_within_days: 0 }, { last_contacted: '2026-03-09' }, false],
  [{ min_value: 0 }, { deal_size: 'n/a' }, false],
  [{ tags: ['a', 'b'] }, { tags: 'A, c' }, false],
  [{ text: 'chef FIG', company: 'fern' }, { title: 'Chef', company: 'Fern & Fig' }, true],
])('%j on %j: %s', (filter, contact, matches) => {
  expect(contactMatchesFilter({ ...OPEN_FILTER, ...filter }, contact, Date.parse('2026-03-10'))).toBe(matches)
})

test('deal values are read from free text', () => {
  const deals = ['$3-8k', '1.5m', '$12K/mo', '4k_mo', '$400-900 maybe', '$1,500 monthly', 'n/a']
  expect(deals.map(parseDealValue)).toEqual([3000, 1_500_000, 12_000, 4000, 400, 1500, null])
})
