import { expect, test } from 'vitest'
import type { AgentResult } from '../../lanes'
import { accountingHold } from '../../spend/spendPolicy'
import { retryDevin } from './devinRetries'

const failed = (error: string) => ({ ok: false, timed_out: false, error, output: '' }) as AgentResult
const dropped = failed('Connection error, sorry')
const limited = failed('Reached free model rate limit; resets in 2 min')
const done = { ...failed(''), ok: true }
const refused = accountingHold('accounting_locked', 'busy')

test.each([
  [
    'both causes in turn',
    900,
    [dropped, limited, done],
    [25, 125],
    { ok: true, rate_limit_resets_in_seconds: null },
  ],
  ['each cause once', 900, [dropped, dropped], [25], { ok: false, retried: true }],
  ['too little of the wall', 54, [dropped], [], dropped],
  ['no money for a retry', 900, [limited, refused], [125], { ...limited, rate_limit_resets_in_seconds: 120 }],
])('%s', async (_, secondsLeft, [first, ...later], expectedWaits, outcome) => {
  const waits: number[] = []
  const run = await retryDevin(first as AgentResult, {
    prompt: 'Work',
    env: {},
    secondsLeft: () => secondsLeft,
    wait: async seconds => waits.push(seconds) > 0,
    start: async () => later.shift()!,
  })
  expect([waits, run]).toMatchObject([expectedWaits, outcome])
})
