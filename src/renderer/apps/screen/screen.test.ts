import { expect, test } from 'vitest'
import { normBlock } from '../../../lib/apps/screen/normalizeExperience'
import type { AppTable } from '../../../types'
import { renderEmbedBlockHtml } from './renderEmbedBlockHtml'
import { type TableChoices, tableAsChosen } from './table/tableRows'

const table = normBlock({
  type: 'table',
  columns: [{ key: 'name' }, { key: 'last_touch' }, { key: 'deal' }],
  statuses: [
    { id: 'won', rank: 2 },
    { id: 'lead', rank: 1 },
  ],
  rows: [
    { id: 'none', cells: { name: 'Al', deal: 'n/a' }, num: { deal: null } },
    { id: 'old', status: 'won', cells: { last_touch: '2025' }, num: { deal: 9 } },
    { id: 'new', status: 'won', cells: { last_touch: '2026' }, num: { deal: 9 }, search: 'Ida Marsh' },
    { id: 'big', status: 'lead', num: { deal: 100 } },
  ],
}) as AppTable

test.each<[Partial<TableChoices>, string]>([
  [{}, 'big new old none'],
  [{ sort: { by: 'deal', dir: 'asc' } }, 'new old big none'],
  [{ sort: { by: 'deal', dir: 'desc' } }, 'big new old none'],
  [{ status: 'won' }, 'new old'],
  [{ filter: 'marsh IDA' }, 'new'],
])('the rows of a table under %j', (choices, ids) => {
  const { rows } = tableAsChosen(table, { mode: 'table', filter: '', ...choices })
  expect(rows.map(({ id }) => id).join(' ')).toBe(ids)
})

test.each([
  ['gauge', { value: 79 }, '#f0a13a'],
  ['gauge', { value: 80 }, '#34d399'],
  ['gauge', { value: 49.5 }, '#fb7185'],
  [
    'fleet',
    { agents: [{ name: 'A', status: 'Working' }, { name: 'B', status: 'running' }, 'C'], cost: 7 },
    '3 agents · 2 working · $7',
  ],
  ['graph', { nodes: [{ id: ' a ' }] }, '<circle cx="0" cy="0" r="12"'],
])('the %s fence %j shows %s', (kind, config, shown) => {
  expect(renderEmbedBlockHtml(kind, JSON.stringify(config))).toContain(shown)
})

test('a fence without anything to show gives no card', () => {
  for (const kind of ['chart', 'gauge', 'graph', 'fleet', 'image'])
    expect(renderEmbedBlockHtml(kind, '{"data":[]}')).toBeUndefined()
})

test.each([[[0, 0]], [[-3, 5]], [[1e-12]]])('a chart of %j has a scale', values => {
  const data = values.map(value => ({ label: 'same', value }))
  expect(renderEmbedBlockHtml('chart', JSON.stringify({ data }))).not.toMatch(/NaN|Infinity/)
})
