import { appendFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { HOUR_MS } from '../base/durations'
import { createNotificationCenter } from './notificationCenter'

const MINUTE = 60_000

function setUp() {
  const journalPath = join(temporaryFolder(), 'notifications.jsonl')
  const clock = { time: 1_000_000 }
  const now = () => clock.time
  const start = () => createNotificationCenter({ journalPath, now, monotonic: now })
  async function titlesAfterRestart() {
    const center = start()
    await center.ready()
    return center.unread().map(({ title }) => title)
  }
  return {
    journalPath,
    clock,
    start,
    titlesAfterRestart,
    lines: () => readFileSync(journalPath, 'utf8').trim().split('\n'),
  }
}

test('what is told again within five minutes revises its row, unless that was read', async () => {
  const { clock, start, titlesAfterRestart } = setUp()
  const center = start()
  const tell = (body: string, minutesLater: number) => {
    clock.time += minutesLater * MINUTE
    return center.emit({ title: 'Plan', dedupeKey: 't1', body })
  }
  expect(await center.emit({ title: ' ' })).toEqual({ ok: false, error: 'title_required' })
  await tell('one', 0)
  await tell('two', 4)
  expect(await tell('three', 5)).toMatchObject({ revised: true, title: 'Plan ×3' })
  await tell('four', 6)
  expect(await center.markRead(center.unread()[1]!.id)).toEqual({ ok: true, changed: true })
  await tell('five', 0)
  expect(center.unread().map(({ body }) => body)).toEqual(['three', 'five'])
  expect(await titlesAfterRestart()).toEqual(['Plan ×3', 'Plan'])
})

test('a source that tells more than twenty things in an hour is heard as a digest', async () => {
  const { clock, start } = setUp()
  const center = start()
  for (let n = 1; n <= 26; n++) await center.emit({ source: 'crm', title: `${n}` })
  expect(center.unread().slice(20)).toMatchObject([
    { title: 'crm: 6 updates ×6', body: '22 · 23 · 24 · 25 · 26', priority: 'digest' },
  ])
  expect(await center.emit({ source: 'inbox', title: 'Other source' })).not.toHaveProperty('digest')
  clock.time += HOUR_MS + 1
  expect(await center.emit({ source: 'crm', title: 'Later' })).not.toHaveProperty('digest')
})

test('a restart loses a torn line and what has expired or was read, and nothing else', async () => {
  const { journalPath, clock, start, lines, titlesAfterRestart } = setUp()
  const center = start()
  await center.emit({ title: 'Read' })
  await center.markRead(center.unread()[0]!.id)
  await center.emit({ title: 'Short-lived', ttlMs: 48 * HOUR_MS, ts: Number.MAX_SAFE_INTEGER })
  await center.emit({ title: 'Kept' })
  const whole = lines()
  appendFileSync(journalPath, '{"t":"row","row":{"id":"to')
  clock.time += 49 * HOUR_MS
  expect(await titlesAfterRestart()).toEqual(['Kept'])
  expect(lines()).toEqual(whole)
})

test('a long journal is written anew without the read marks of rows that are gone', async () => {
  const { journalPath, start, lines, titlesAfterRestart } = setUp()
  writeFileSync(journalPath, Array.from({ length: 250 }, (_, id) => `{"t":"read","id":"${id}"}\n`).join(''))
  const center = start()
  await center.emit({ title: 'First' })
  await center.markRead(center.unread()[0]!.id)
  await center.emit({ title: 'Second' })
  expect(lines().map(line => JSON.parse(line).t)).toEqual(['row', 'read', 'row'])
  expect(await titlesAfterRestart()).toEqual(['Second'])
})

test('what the journal does not take has not happened', async () => {
  const { journalPath, start } = setUp()
  const center = start()
  await center.emit({ title: 'Before' })
  rmSync(journalPath)
  mkdirSync(journalPath)
  await expect(center.emit({ title: 'Lost' })).rejects.toThrow()
  await expect(center.markRead(center.unread()[0]!.id)).rejects.toThrow()
  rmSync(journalPath, { recursive: true })
  await center.emit({ title: 'After' })
  expect(center.unread().map(({ title }) => title)).toEqual(['Before', 'After'])
})
