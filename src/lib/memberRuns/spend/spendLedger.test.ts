import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { projectMemberLoopsStatePath } from '../loopFiles'
import { spendLeasePath, spendPath } from './spendFiles'
import { memberSpendStatus, projectedBudgetHold, reserveSpend, settleSpend } from './spendLedger'

const NOON = new Date('2026-01-02T12:00:00Z')
const NEXT_DAY = new Date('2026-01-03T00:00:01Z')

/** The member's folder has a capital, as one made by hand may. */
function setUp(row?: object, book?: object) {
  const root = temporaryFolder()
  const file = spendPath(root, 'Ava')
  mkdirSync(dirname(file), { recursive: true })
  if (row) writeFileSync(projectMemberLoopsStatePath(root), JSON.stringify({ members: { Ava: row } }))
  if (book) writeFileSync(file, JSON.stringify({ date: '2026-01-02', ...book }))
  return {
    root,
    file,
    reserve: (runId: string, estimated = false, now = NOON, hours = 1) =>
      reserveSpend(root, 'Ava', runId, now, { estimated, hours }),
    settle: (runId: string, cost?: number) => settleSpend(root, 'Ava', runId, cost),
    stored: () => JSON.parse(readFileSync(file, 'utf8')),
  }
}

test('a run is counted once: at its cost, or at its reservation when the cost is not known', async () => {
  const { root, reserve, settle, stored } = setUp()
  expect(await reserve('a')).toEqual({
    hold: false,
    slug: 'ava',
    runId: 'a',
    reservedUsd: 1,
    reservedMicros: 1e6,
    isLimited: true,
    hourUsd: 1,
    date: '2026-01-02',
  })
  expect(await reserve('a')).toMatchObject({ alreadyHeld: true })
  expect(stored()).toMatchObject({ schema: 'nuvro.member_spend.v1', runs: 1, estCost: 1e6, billedCost: 1e6 })
  expect(await settle('a', 0.2)).toMatchObject({ settled: true, costUsd: 0.2, retainedUsd: null })
  expect(await settle('a', 0.2)).toEqual({ ok: true, settled: false, alreadySettled: true })
  await reserve('b')
  expect(await settle('b')).toMatchObject({ settled: true, costUsd: null, retainedUsd: 1 })
  await reserve('c', true)
  await settle('c', 3)
  expect(await memberSpendStatus(root, 'Ava', NOON)).toMatchObject({
    runs: 3,
    estCostUsd: 4.2,
    billedCostUsd: 1.2,
    openReservations: 0,
  })
})

test('a run across midnight is settled in its own day, and the next day starts empty', async () => {
  const { reserve, settle, stored } = setUp({ dailyCapUsd: 1 })
  await reserve('late')
  await settle('late', 2)
  expect(stored()).toMatchObject({ date: '2026-01-02', estCost: 2e6 })
  await reserve('early', false, NEXT_DAY)
  expect(stored()).toMatchObject({ date: '2026-01-03', runs: 1, estCost: 1e6 })
})

const reached = (cap: string) => ({
  code: 'budget_exceeded',
  reason: `Reached today's spend limit of $${cap}. Raise it in Manage teammate.`,
  until: '2026-01-03T00:00:00.000Z',
})
const off = {
  reason: 'Spending is off for this teammate. Raise it in Manage teammate.',
  spendOff: true,
  until: null,
}
const unreadable = (field: string) => ({
  code: 'accounting_unreadable',
  reason: `${field} for ava is not a number`,
})

test.each([
  ['up to the default cap', { dailyCapUsd: '' }, { estCost: 4e6 }, false, null],
  ['past the default cap', {}, { estCost: 4.5e6 }, false, reached('5.00')],
  ['an estimate under the default cap', {}, { estCost: 9e6, billedCost: 4.5e6 }, true, null],
  ['an estimate at the default cap', {}, { estCost: 5e6 }, true, reached('5.00')],
  [
    'an estimate past a declared cap',
    { dailyCapUsd: '$7.50' },
    { estCost: 7e6, billedCost: 0 },
    true,
    reached('7.50'),
  ],
  ['a larger reservation', { dailyCapUsd: 3, reservationUsd: '2' }, { estCost: 2e6 }, false, reached('3.00')],
  ['spending that is off', { dailyCapUsd: 0, reservationUsd: 0 }, {}, true, off],
  ['a limit below one run', { dailyCapUsd: 0.5 }, {}, false, { code: 'budget_exceeded', until: null }],
  ['a cap that is no amount', { dailyCapUsd: -1 }, {}, false, unreadable('dailyCapUsd')],
  ['a reservation that is no amount', { reservationUsd: '$2' }, {}, false, unreadable('reservationUsd')],
])('reserving: %s', async (_, row, book, estimated, hold) => {
  const { root, reserve, stored } = setUp(row, book)
  const projected = await projectedBudgetHold(root, 'Ava', NOON)
  const answer = await reserve('a', estimated)
  expect(answer).toMatchObject(hold ? { hold: true, ...hold } : { hold: false })
  expect(stored().runs).toBe(hold ? undefined : 1)
  if (!estimated) expect(projected).toEqual(hold && answer)
})

test.each([
  ['as many hours as it asks for', { dailyCapUsd: 5 }, true, 2.5, 3],
  ['the whole hours that are left', { dailyCapUsd: 5 }, true, 6, 4],
  ['all that is left, when it keeps to a budget', { dailyCapUsd: 5 }, true, Infinity, 4.5],
  ['no end on a subscription without a limit', {}, true, Infinity, null],
  ['an end in credits all the same', {}, false, 6, 4],
])('a run may cost %s', async (_, row, estimated, hours, limitUsd) => {
  const { reserve, root } = setUp(row, { estCost: 5e5 })
  const granted = await reserve('a', estimated, NOON, hours)
  expect(granted).toMatchObject(limitUsd ? { isLimited: true, reservedUsd: limitUsd } : { isLimited: false })
  expect(await memberSpendStatus(root, 'Ava', NOON)).toMatchObject({
    countedUsd: 0.5,
    openUsd: limitUsd ?? 0,
  })
})

test.each([
  ['holds nothing that runs on a subscription', {}, { hold: false }],
  [
    'holds the next one under a typed limit, and is named',
    { dailyCapUsd: 5 },
    { reason: expect.stringMatching(/^A run that is under way may use the rest/), until: null },
  ],
])('a run that may use all that is left %s', async (_, row, next) => {
  const { reserve } = setUp(row)
  await reserve('under way', false, NOON, 6)
  expect(await reserve('next', true)).toMatchObject(next)
})

test('a killed run leaves the day what it can not have used', async () => {
  const killed = { amount: 5e6, at: '2026-01-02T10:30:00Z', pid: spawnSync('true').pid }
  const { reserve, stored } = setUp({ dailyCapUsd: 5 }, { runs: 1, estCost: 5e6, reservations: { killed } })
  expect(await reserve('next')).toMatchObject({ hold: false })
  expect(stored()).toMatchObject({ estCost: 3e6, reservations: { next: { amount: 1e6 } } })
  expect(Object.keys(stored().reservations)).toEqual(['next'])
})

test('a clock that was put forward and back gives no second limit, and one that was years ahead no hold', async () => {
  const { reserve, stored } = setUp({ dailyCapUsd: 1 }, { date: '2026-01-05', estCost: 1e6 })
  expect(await reserve('a')).toMatchObject({ hold: true, until: '2026-01-06T00:00:00.000Z' })
  const { reserve: reserveLater } = setUp({ dailyCapUsd: 1 }, { date: '2036-01-05', estCost: 1e6 })
  expect(await reserveLater('a')).toMatchObject({ hold: false })
  expect(stored().date).toBe('2026-01-05')
})

test('books that cannot be read hold everything and stay as they are', async () => {
  const { root, file, reserve, settle } = setUp()
  writeFileSync(file, '{"runs":')
  const hold = {
    code: 'accounting_corrupt',
    reason: expect.stringMatching(/^ava.spend.json is corrupt: corrupt JSON:/),
  }
  expect([
    await reserve('a'),
    await settle('a', 1),
    await projectedBudgetHold(root, 'Ava'),
    await memberSpendStatus(root, 'Ava'),
  ]).toMatchObject([hold, { ok: false, ...hold }, hold, { ok: false, hold }])
  expect(readFileSync(file, 'utf8')).toBe('{"runs":')

  writeFileSync(projectMemberLoopsStatePath(root), '')
  expect(await reserve('a')).toMatchObject({
    reason: expect.stringMatching(/^member-loops.json is corrupt: /),
  })
})

test('a busy ledger holds; an abandoned one is taken over by many at once without passing the cap', async () => {
  const { root, reserve, stored } = setUp({ dailyCapUsd: 3 })
  const lease = spendLeasePath(root, 'Ava')
  mkdirSync(lease)
  expect(await reserve('a')).toEqual({
    hold: true,
    code: 'accounting_locked',
    reason: 'spend ledger is busy',
  })

  utimesSync(lease, 1, 1)
  async function isGranted(runId: string): Promise<boolean> {
    const answer = await reserve(runId)
    return answer.hold && answer.code === 'accounting_locked' ? isGranted(runId) : !answer.hold
  }
  expect((await Promise.all([...'abcdefgh'].map(isGranted))).filter(Boolean)).toHaveLength(3)
  expect([stored().runs, stored().estCost, existsSync(lease)]).toEqual([3, 3e6, false])
})
