import { expect, test } from 'vitest'
import { listChange } from './listChange'
import { followsEnd } from './readingPlace'
import { nextRowWindow } from './rowWindow'

const heights = Array<number>(1000).fill(100)
const nothing = { from: 1000, to: 1000 }

test('rows are drawn ahead of the view, kept for a while behind it, and never without end', () => {
  const start = nextRowWindow(heights, { top: 99_500, height: 500 }, nothing)
  expect(start).toEqual({ from: 990, to: 1000 })
  const further = nextRowWindow(heights, { top: 98_500, height: 500 }, start)
  expect(further).toEqual({ from: 980, to: 1000 })
  expect(nextRowWindow(heights, { top: 98_500, height: 500 }, further)).toBe(further)
  expect(nextRowWindow(heights, { top: 95_000, height: 500 }, { from: 955, to: 1000 })).toEqual({
    from: 945,
    to: 975,
  })
  expect(nextRowWindow(heights, { top: 0, height: 500 }, further)).toEqual({ from: 0, to: 10 })
})

test('a list shorter than the view is drawn whole', () => {
  expect(nextRowWindow([40, 4000], { top: -800, height: 900 }, { from: 0, to: 0 })).toEqual({
    from: 0,
    to: 2,
  })
  expect(nextRowWindow([], { top: 0, height: 900 }, { from: 0, to: 0 })).toEqual({ from: 0, to: 0 })
})

const place = { top: 500, height: 500, fullHeight: 1000 }

test.each([
  ['text has come while the person was at the end', true, { fullHeight: 1400 }, true],
  ['text has come while the person was reading', false, { fullHeight: 1400 }, false],
  ['the person goes up a little', true, { top: 480 }, false],
  ['the person goes up while text comes', true, { top: 460, fullHeight: 1400 }, false],
  ['the person comes back to the end', false, { top: 900, fullHeight: 1400 }, true],
  ['the person comes close to an end that moves on', false, { top: 880, fullHeight: 1400 }, true],
  ['the person goes down, but not to the end', false, { top: 700, fullHeight: 1400 }, false],
  ['the list has become shorter', true, { top: 300, fullHeight: 800 }, true],
])('%s', (_, follows, now, then) => {
  expect(followsEnd({ ...place, follows }, { ...place, ...now })).toBe(then)
})

test.each([
  ['abc', 'abcde', 0, 'de'],
  ['abc', 'xyabc', 2, ''],
  ['abc', 'ab', 0, ''],
  ['', 'abc', 0, ''],
])('from %j to %j', (before, now, earlier, later) => {
  const change = listChange([...before], [...now], letter => letter)
  expect(change).toEqual({ earlier, later: [...later] })
})
