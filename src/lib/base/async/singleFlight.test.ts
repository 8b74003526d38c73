import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createFreshFlights } from './singleFlight'

test('all who ask during a reading share the next one, also when that reading fails', async () => {
  const share = createFreshFlights<number>()
  let readings = 0
  async function read() {
    const number = ++readings
    await nextTurn()
    await nextTurn()
    if (number === 1) throw new Error('The disk is busy.')
    return number
  }
  const first = share('file', read).catch(() => 'failed')
  await nextTurn()
  expect(await Promise.all([first, share('file', read), share('file', read)])).toEqual(['failed', 2, 2])
})
