import { expect, test } from 'vitest'
import { decideStep } from './steps'

test.each([
  ['forward', 397, 'scroll-down'],
  ['forward', 398, 'next'],
  ['back', 3, 'scroll-up'],
  ['back', 2, 'prev'],
] as const)('%s from %i px into a slide that is 400 px too tall: %s', (direction, scrollTop, step) => {
  expect(decideStep(direction, { scrollTop, scrollHeight: 1000, clientHeight: 600 })).toBe(step)
})
