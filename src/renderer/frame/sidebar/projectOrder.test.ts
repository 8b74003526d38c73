import { expect, test } from 'vitest'
import { orderAfterDrop, projectDropTarget } from './projectOrder'

const rows = [
  { id: 'a', top: 100, bottom: 128 },
  { id: 'b', top: 200, bottom: 228 },
  { id: 'c', top: 228, bottom: 256 },
]

test.each([
  [100, 'bac'],
  [120, 'abc'],
  [160, undefined],
  [220, 'abc'],
  [241, 'abc'],
  [900, 'acb'],
])('the second project let go at %i', (y, order) => {
  const target = projectDropTarget(rows, y)
  expect(target && orderAfterDrop(['a', 'b', 'c'], 'b', target).join('')).toBe(order)
})
