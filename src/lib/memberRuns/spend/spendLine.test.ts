import { expect, test } from 'vitest'
import type { MemberSpendStatus } from '../../../types'
import { spendLine } from './spendLine'

const until = '2026-01-03T00:00:00.000Z'
const spent = (facts: object): MemberSpendStatus => ({
  ...{ ok: true, date: '2026-01-02', runs: 2, capUsd: 5, capIsDefault: false, openReservations: 0 },
  ...{ estCostUsd: 1.2, billedCostUsd: 0, countedUsd: 1.2, openUsd: 0, dayEndsAt: until, hold: null },
  ...facts,
})
const reached = { countedUsd: 5, hold: { reason: 'Reached.', until } }
const general = { capIsDefault: true, estCostUsd: 5, countedUsd: 0 }

test.each([
  [{ ok: false, damage: 'Delete it.' }, 'What was spent today can’t be read, so no work starts. Delete it.'],
  [{}, 'Today: 2 runs, about $1.20 of $5. $3.80 left until 01:00.'],
  [{ runs: 0, countedUsd: 0 }, 'Today: no runs yet, about $0 of $5. $5 left until 01:00.'],
  [reached, 'Today: 2 runs, about $5 of $5. More at 01:00.'],
  [
    { ...reached, countedUsd: 0, openUsd: 5 },
    'Today: 2 runs, about $0 of $5. The run that is going may use up to $5.',
  ],
  [
    { countedUsd: 0, openUsd: null },
    'Today: 2 runs, about $0 of $5. The run that is going began without a limit. Stop it if it may not go on.',
  ],
  [
    { hold: { reason: 'Spending is off.', until: null } },
    'Today: 2 runs, about $1.20 of $5. Spending is off.',
  ],
  [general, 'Today: 2 runs, about $5 of your Claude subscription.'],
  [
    { ...general, ...reached, estCostUsd: 8, billedCostUsd: 5 },
    'Today: 2 runs, about $3 of your Claude subscription, about $5 of $5 in Nuvro credits. More at 01:00.',
  ],
])('%j', (facts, line) => {
  const formatTime = (time: Date) =>
    time.toLocaleTimeString('de', { timeZone: 'Europe/Berlin', timeStyle: 'short' })
  expect(spendLine(spent(facts), { subscription: 'Claude', formatTime })).toBe(line)
})
