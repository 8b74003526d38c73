import { expect, test } from 'vitest'
import { planBudget } from './budgetPlan'
import { barCandidates, checkMargin } from './candidates'
import { type AmbientProgressRow, formatProgressLine } from './progress'
import { followersOf, follows, type LabeledRow, labeledRows, scoreRows, splitFor } from './replay'

const row = (line: string, to_me: boolean, previous = ''): LabeledRow => ({
  line,
  to_me,
  previous_lines: [previous],
})
const verdict = (to_me: number, latency_ms: number) => ({ to_me, latency_ms, kind: { choice: 'task' } })

test('the last mark of a line counts, in the place of the first', () => {
  const marks = [
    { id: 'a', line: 'one', to_me: true },
    { id: 'b', text: 'two', to_me: true },
    { id: 'c', line: 'three', to_me: true },
    { id: 'a', line: 'one', to_me: false },
    { id: 'c', line: 'three', to_me: null },
    { id: 'd', line: ' ', to_me: true },
  ]
  expect(labeledRows(marks)).toMatchObject([{ line: 'one', to_me: false }, { line: 'two' }])
})

test.each([
  [10_000, true],
  [10_001, false],
  [-1, false],
])('a line heard %i ms later follows: %s', (gapMs, expected) => {
  const at = (ms: number) => ({ heard_at: new Date(1e12 + ms).toISOString() })
  expect(follows({ ...row('one', true), ...at(0) }, { ...row('two', true, 'one'), ...at(gapMs) })).toBe(
    expected,
  )
})

test('a held line and its follower are judged as one, and a wake word needs no verdict', () => {
  const rows = [row('so', false), row('do it', false, 'so'), row('maple hi', true, 'do it'), row('hm', true)]
  const replay = {
    rows,
    verdicts: new Map([0, 1, 3].map(at => [rows[at]!, verdict(0.6, 100)])),
    combined: new Map([[rows[0]!, verdict(0.9, 300)]]),
    followers: followersOf(rows),
    bar: 0.7,
    wake: /maple/,
  }
  const totals = { positives: 2, negatives: 2, caught: 1, falseAlarms: 1, score: -2, medianLatencyMs: 100 }
  expect(scoreRows(replay)).toEqual(totals)
  rows[1]!.to_me = true
  expect(scoreRows(replay)).toMatchObject({ caught: 2, falseAlarms: 0 })
  const inCheck = rows.filter(one => one.to_me && splitFor(one) === 'check')
  expect(scoreRows(replay, 'check').positives).toBe(inCheck.length)
})

test('short of calls, half go to positive rows, and what is cached is free', () => {
  const questions = Object.entries({
    p1: 'abc',
    p2: 'de',
    p3: 'f',
    p4: '',
    n1: 'gh',
    n2: 'de',
    n3: 'ijk',
  }).map(([rank, keys]) => ({ row: row(rank, rank.startsWith('p')), rank, uncachedKeys: [...keys] }))
  const { rows, planned } = planBudget(questions, 5)
  expect([rows.map(({ line }) => line), planned]).toEqual([['p2', 'p3', 'p4', 'n1', 'n2'], 11])
})

test('candidate bars stay within bounds, and the margin grows with the labels', () => {
  expect([0.65, 0.7, 0.85].map(barCandidates)).toEqual([[0.7], [0.65, 0.75], [0.8]])
  expect([100, 300, 301].map(checkMargin)).toEqual([4, 6, 7])
})

const noise = (noiseShare: number, positives = 5) => ({
  ...{ status: 'scored', scoreKind: 'noise', labels: { positives, negatives: 0 } },
  noise: { noiseShare, realSpeechKept: 0.95 },
})
const all = (caught: number, falseAlarms: number) => ({ all: { positives: 40, caught, falseAlarms } })
const improved = { status: 'scored', date: '2026-09-01', kept: {}, before: all(30, 3), after: all(34, 1) }
const NEEDS = 'from real use before it can start improving'

test.each([
  [[], ''],
  [
    [noise(0.123)],
    `Listener noise 12%, real speech kept 95%. Ambient needs 15 more Used and 20 more Wrong ${NEEDS}`,
  ],
  [
    [noise(0.123), noise(0.08, 25)],
    `Listener noise 8% (was 12%), real speech kept 95%. Ambient needs 20 more Wrong ${NEEDS}`,
  ],
  [
    [noise(0.1), improved, { status: 'scored', date: '2026-09-08' }],
    'Getting better: caught 85% (was 75%), wrong 1 (was 3)',
  ],
  [[improved, { status: 'scored', date: '2026-09-09' }], ''],
])('the line of the card, %#', (rows, line) => {
  expect(formatProgressLine(rows as AmbientProgressRow[])).toBe(line)
})
