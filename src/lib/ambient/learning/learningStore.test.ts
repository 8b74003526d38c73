import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { Fields } from '../../base/json/fields'
import { replayBar } from './bar'
import { readJsonl } from './dayFiles'
import { createAmbientLearning } from './learningStore'

const DAY = '2026-09-25'

function learningAtWork() {
  const root = temporaryFolder()
  const person = { name: 'ann' }
  const learning = createAmbientLearning(root, async () => person.name)
  return {
    root,
    person,
    learning,
    rows: (file: string) => readJsonl<Fields>(join(root, file)),
    offer: (id: string, { kind = 'auto-action', date = DAY, sessionAt = 'morning' } = {}) =>
      learning.register(date, { id, kind, sessionAt, line: `line ${id}`, label: 'paused', probability: 0.8 }),
  }
}

test('a wrong action raises the bar once, and a changed tap counts as what it is now', async () => {
  const { learning, rows, offer } = learningAtWork()
  await Promise.all([offer('a'), offer('a')])
  await Promise.all([learning.tap(DAY, 'a', 'Wrong'), learning.tap(DAY, 'a', 'Wrong')])
  expect(await learning.bar()).toBe(0.73)
  expect(await rows(`${DAY}/items.jsonl`)).toHaveLength(1)

  await learning.tap(DAY, 'a', 'Not used')
  expect(await rows('learning.jsonl')).toMatchObject([
    { from: 0.7, to: 0.73, reason: 'Wrong auto-action' },
    { from: 0.73, to: 0.7, reason: 'Changed Wrong to Not used on auto-action' },
  ])
  expect(await rows('labels.jsonl')).toMatchObject([{ to_me: false }, { to_me: null }])
})

test('taps keep what tuning added, and a wrong job teaches nothing', async () => {
  const { learning, rows, offer } = learningAtWork()
  await Promise.all([offer('a'), offer('b', { kind: 'job' })])
  await learning.applyDaily({ bar: 0.75, wordingId: 'short' })
  expect((await learning.tap(DAY, 'b', 'Wrong')).learning.bar).toBe(0.75)
  const { learning: state } = await learning.tap(DAY, 'a', 'Wrong')
  expect(state).toMatchObject({ bar: 0.78, feedbackBar: 0.73, wordingId: 'short' })
  expect((await rows('labels.jsonl')).map(row => row.to_me)).toEqual([null, false])
})

test('the judge is asked only about what the signed-in person has marked', async () => {
  const { learning, offer, person } = learningAtWork()
  await offer('a')
  await learning.tap(DAY, 'a', 'Used')
  await learning.missed(DAY, 'morning', 'Water the beds')
  person.name = 'ben'
  await learning.missed(DAY, 'morning', 'Close the gate')
  expect(await learning.labels()).toMatchObject([{ line: 'Close the gate' }])
  person.name = 'ann'
  expect(await learning.labels()).toMatchObject([{ line: 'line a' }, { line: 'Water the beds' }])
})

const times = (count: number, tap: string) => Array<string>(count).fill(tap)

test.each([
  ['ten used', times(10, 'Used'), 0.69, 0],
  ['a broken streak', [...times(9, 'Used'), 'Not used', 'Used'], 0.7, 1],
  ['the ceiling', times(7, 'Wrong'), 0.85, 0],
  ['the floor', times(70, 'Used'), 0.65, 0],
])('the bar after %s', (_, taps, feedbackBar, usedStreak) => {
  expect(replayBar(taps)).toEqual({ feedbackBar, usedStreak })
})

test('the review is the newest earlier session with something left to tap', async () => {
  const { learning, offer } = learningAtWork()
  await offer('old', { date: '2026-09-24', sessionAt: '0' })
  for (const [id, sessionAt] of Object.entries({ a: '1', b: '1', c: '2', now: '3' }))
    await offer(id, { sessionAt })
  for (const id of ['a', 'c']) await learning.tap(DAY, id, 'Used')
  expect(await learning.pendingReview('3')).toMatchObject({
    date: DAY,
    sessionAt: '1',
    items: [{ tap: 'Used' }, { tap: null }],
  })
})

test('a miss is a label only with its words', async () => {
  const { learning, rows } = learningAtWork()
  await learning.missed(DAY, 'morning', ' ')
  await learning.missed(DAY, 'morning', ' pause it ', ['one', 7, 'two', ' ', ' three '])
  expect(await rows(`${DAY}/outcomes.jsonl`)).toHaveLength(2)
  expect(await rows('labels.jsonl')).toMatchObject([
    { line: 'pause it', previous_lines: ['two', 'three'], to_me: true },
  ])
})

test('refuses what names no day, item or tap', async () => {
  const { learning, offer } = learningAtWork()
  await expect(offer('a', { date: '../out' })).rejects.toThrow('ambient item needs a date, id, and session')
  await expect(learning.tap(DAY, 'a', 'used')).rejects.toThrow('invalid ambient outcome')
  await expect(learning.tap(DAY, 'a', 'Used')).rejects.toThrow('ambient item not found')
  await expect(learning.missed('2026-9-25', 'morning')).rejects.toThrow('ambient session required')
})

test('a state that was edited by hand stays within bounds', async () => {
  const { root, learning } = learningAtWork()
  writeFileSync(
    join(root, 'learning.json'),
    JSON.stringify({ bar: 0.9, usedStreak: 40, wakeWords: ['olive', 3] }),
  )
  const state = { bar: 0.85, usedStreak: 9, feedbackBar: 0.9, wordingId: 'current', wakeWords: ['olive'] }
  expect(await learning.setWakeWords('maple')).toEqual(state)
})
