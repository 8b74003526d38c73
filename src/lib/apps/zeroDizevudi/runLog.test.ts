import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { activityOf, readLogEnd, stopOf } from './runLog'
import { plain } from './words'

test.each([
  ['builder 14:05 reading src/a.ts, `docs/n.md`', ['read: Reading a.ts', 'read: Reading n.md']],
  ['builder 14:05 creating a.ts, N.MD, ..', ['edit: Creating a.ts', 'note: Writing notes in N.MD']],
  ['builder 14:05 searching for password', ['read: Looking through files']],
  ['builder 14:05 running: echo x >> "notes/FINDINGS.md"', ['note: Writing notes in FINDINGS.md']],
  ['builder 14:05 running: echo x > nuvro/log.md', []],
  ['builder 14:05 running: npm test', ['run: Running the tests']],
  ['builder 14:05 running: curl latest > page.mdx', ['run: Running a command']],
  ['builder 24:00 reading a.ts', []],
  ['judge failed: pass 2,fail 1', ['test: Tests failed: 2 of 3 checks']],
  ['judge failed: pass  2, fail 1', []],
])('the log line %j', (line, expected) => {
  expect(activityOf([line]).map(({ kind, text }) => `${kind}: ${text}`)).toEqual(expected)
})

test.each([
  [['stopped after 6 steps: stopped after 6 steps', 'bye'], true, /^The team used up its steps/],
  [['stopped after 1 round: broke', 'run started'], true, /^null$/],
  [['stopped after 2 steps: needs you: an ask'], true, /^null$/],
  [['stopped after 0 steps: planner gave nothing usable'], true, /^The lead could not plan/],
  [['stopped after 0 steps: waiting: missions running'], true, /^A mission still shows/],
  [['stopped after 0 steps: waiting: missions running'], false, /^null$/],
  [['stopped after 1 step: **Disk** full.'], true, /^The run stopped: Disk full\.$/],
])('why a run stopped: %j', (lines, isMissionRunning, expected) => {
  expect(String(stopOf(lines, isMissionRunning))).toMatch(expected)
})

test('of a long log only the end is read, but far enough to find the last stop', async () => {
  const file = join(temporaryFolder(), 'long.log')
  const chatter = (lines: number) => `${'x'.repeat(99)}\n{"json":1}\n`.repeat(lines)
  writeFileSync(file, `${chatter(20_000)}stopped after 1 step: No luck.\n${chatter(1000)}`)
  const lines = await readLogEnd(file, { findsStop: true })
  expect(stopOf(lines)).toBe('The run stopped: No luck.')
  expect(lines.length).toBeLessThan(5000)
  expect(new Set(lines).size).toBe(2)
})

test.each([
  ['Next tick: **read** the `logs`', 99, 'read the logs…'],
  ['Nextcloud works.', 99, 'Nextcloud works.'],
  ['It rained all week. Then the sun came out', 30, 'It rained all week.'],
])('%j in plain words', (text, max, expected) => {
  expect(plain(text, max)).toBe(expected)
})
