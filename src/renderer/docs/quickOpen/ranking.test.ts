import { expect, test } from 'vitest'
import { spelledAsTyped } from '../../../lib/base/text/spelledAsTyped'
import { forgetRecentDoc, pushRecentDoc } from '../markdownRecents'
import { fuzzyScorer } from './fuzzyPathScore'
import { rankQuickOpenDocs } from './rankQuickOpenDocs'

test.each([
  ['rm', 'README.md', 9.55],
  ['rm', 'farm.md', 6.65],
  ['a  b', 'a-b', 30.85],
  ['dm', 'md', undefined],
])('"%s" in %s', (query, text, score) => {
  expect(fuzzyScorer(query)(spelledAsTyped(text))?.toFixed(2)).toBe(score?.toFixed(2))
})

const files = ['z/plan.md', 'plan.md', 'p-l-a-n.md', 'b/plans.md', 'a/plans.md', 'U\u0308b.md'].map(rel => ({
  path: `/${rel}`,
  rel,
  name: rel.split('/').at(-1)!,
}))

test.each([
  ['PLAN.md', [], ['plan.md', 'z/plan.md', 'p-l-a-n.md']],
  ['plans', [], ['b/plans.md', 'a/plans.md']],
  ['plans', ['/a/plans.md', '/gone/plans.md'], ['a/plans.md', 'b/plans.md']],
  ['üb', [], ['U\u0308b.md']],
  ['u\u0308b.md', [], ['U\u0308b.md']],
  [' ', ['/z/plan.md', '/gone.md'], ['z/plan.md', 'Recent', 'a/plans.md']],
])('the first three for "%s" with the recents %j', (query, paths, rels) => {
  const recents = paths.map(path => ({ path, name: 'Recent', at: 0 }))
  expect(rankQuickOpenDocs(query, files, recents, 3).map(({ rel }) => rel)).toEqual(rels)
})

test('the recents are the last twelve, each once, whatever was stored', () => {
  let stored = '[null,{"path":"","name":"x"},{"path":"/a","name":1},{"path":"/old","name":"old","at":"x"}]'
  const storage = {
    read: () => stored,
    write(_key: string, text: string) {
      stored = text
    },
  }
  expect(forgetRecentDoc(storage, '/other')).toEqual([{ path: '/old', name: 'old', at: 0 }])
  for (const name of 'abcdefghijklmc') pushRecentDoc(storage, { path: name, name, at: 1 })
  expect(
    forgetRecentDoc(storage, 'm')
      .map(({ name }) => name)
      .join(''),
  ).toBe('clkjihgfedb')
})
