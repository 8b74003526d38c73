import { expect, test } from 'vitest'
import { createStallAttribution } from './stallAttribution'

function stallsWithClock(keep?: number) {
  let time = 1000
  const stalls = createStallAttribution({ now: () => time, keep })
  const wait = (ms: number) => {
    time += ms
  }
  const block = (label: string, ms: number) => stalls.measure(label, wait, null, [ms])
  return { ...stalls, block, time: () => time }
}

test('a stall is blamed on its slowest handlers, worst first', () => {
  const { block, blame } = stallsWithClock()
  block('ipc:quick', 39)
  block('ipc:threads', 40)
  block('ipc:config', 480)
  block('ipc:threads', 50)
  block('ipc:projects', 60)
  block('ipc:tasks', 45)
  expect(blame(0)).toBe('ipc:config 480ms | ipc:threads 90ms x2 | ipc:projects 60ms')
})

test('only what ran during the stall is blamed', () => {
  const { block, blame, time } = stallsWithClock()
  block('ipc:before', 50)
  const from = time()
  block('ipc:during', 50)
  const to = time()
  block('ipc:gap', 1)
  block('ipc:after', 50)
  expect(blame(from + 1, to)).toBe('ipc:during 50ms')
  expect(blame(from, to)).toContain('ipc:before')
  expect(blame(time() + 1)).toBe('')
})

test('a failing handler is timed too, and a nested run of one channel counts once', () => {
  const { block, blame, measure } = stallsWithClock()
  const outer = () => {
    block('ipc:chat', 100)
    throw new Error('no engine')
  }
  expect(() => measure('ipc:chat', outer, null, [])).toThrow('no engine')
  expect(blame(0)).toBe('ipc:chat 100ms')
})

test('old entries fall off', () => {
  const { block, blame } = stallsWithClock(2)
  for (const label of ['a', 'b', 'c']) block(label, 50)
  expect(blame(0)).toBe('b 50ms | c 50ms')
})
