import { expect, test } from 'vitest'
import { MINUTE_MS } from '../../../base/durations'
import { createRests } from './rests'

test('news is thought about on and on, and every ten minutes once nobody has asked for anything in an hour', () => {
  let minute = 0
  const rests = createRests(MINUTE_MS, () => minute * MINUTE_MS)
  const thoughts: number[] = []
  for (; minute < 120; minute++) {
    if (!rests.areOver()) continue
    thoughts.push(minute)
    rests.after({ isNews: minute > 5 })
  }
  expect(thoughts.slice(0, 5)).toEqual([0, 2, 6, 7, 8])
  expect(thoughts.slice(-9)).toEqual([60, 61, 63, 67, 75, 85, 95, 105, 115])
})
