import { expect, test } from 'vitest'
import type { Listing } from './listing'
import { cleanRemoteDir, isSafeCloudRelPath, isSecretName } from './names'
import { nameCloudCopies, orderRemovals, planSync } from './plan'
import { batches } from './transfer/batches'

const holding = (h: string): Listing =>
  new Map([['other', { h: 'same', s: 1 }], ...(h ? [['a', { h, s: 1 }] as const] : [])])

test.each([
  ['old', 'new', 'new', []],
  ['old', '', '', []],
  ['old', 'new', 'old', ['push']],
  ['old', 'old', 'new', ['pull']],
  ['old', '', 'old', ['deleteRemote']],
  ['old', 'old', '', ['deleteLocal']],
  ['old', 'new', '', ['push']],
  ['old', '', 'new', ['pull']],
  ['old', 'mine', 'theirs', ['conflicts']],
  ['', 'mine', 'theirs', ['conflicts']],
])('agreed "%s", here "%s", there "%s": %j', (base, local, remote, steps) => {
  const plan = planSync({ base: holding(base), local: holding(local), remote: holding(remote) })
  expect(Object.entries(plan).flatMap(([step, paths]) => paths.map(() => step))).toEqual(steps)
})

test('a cloud copy gets a name that is free', () => {
  const taken = ['notes (cloud copy 2025-03-04 0915).md']
  const copies = nameCloudCopies(['notes.md', 'a.b/.bashrc'], taken, new Date('2025-03-04T09:15:30Z'))
  expect([...copies.values()]).toEqual([
    'notes (cloud copy 2025-03-04 0915 2).md',
    'a.b/.bashrc (cloud copy 2025-03-04 0915)',
  ])
})

test('a name that changed only its case is removed before it arrives', () => {
  expect(orderRemovals(['readme.md', 'old.md'], ['README.md'])).toEqual({
    first: ['readme.md'],
    last: ['old.md'],
  })
})

test('names', () => {
  const secrets = ['.env', '.ENV.local', 'server.key', 'id_rsa', '.npmrc']
  expect([...secrets, '.env.example', 'id_rsa.pub', '.envrc', 'monkey'].filter(isSecretName)).toEqual(secrets)
  expect(
    ['src/a.c', '', '/a', 'a/', 'a\\b', 'a/./b', '../a', 'a\tb', 'x/.GIT/y'].filter(isSafeCloudRelPath),
  ).toEqual(['src/a.c'])
  const folders = [' /projects/My App/ ', 'café', 'a//b', '.config', 'x/../y', 'x'.repeat(201)]
  expect(folders.map(cleanRemoteDir).filter(Boolean)).toEqual(['projects/My App'])
})

test.each([
  [Array(2001).fill(0), [2000, 1]],
  [
    [1, 60, 1],
    [1, 1, 1],
  ],
  [
    [20, 20, 10, 38],
    [2, 2],
  ],
])('batches are bounded in files and bytes (%#)', (megabytes: number[], lengths) => {
  const listing = new Map(megabytes.map((size, index) => [`f${index}`, { h: '', s: size * 2 ** 20 }]))
  expect(batches([...listing.keys()], listing).map(batch => batch.length)).toEqual(lengths)
})
