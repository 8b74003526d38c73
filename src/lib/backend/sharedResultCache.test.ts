import { expect, test } from 'vitest'
import { createSharedResultCache } from './sharedResultCache'

test('windows that ask together share one answer for a while; a failure is not kept', async () => {
  let time = 1000
  let builds = 0
  const cache = createSharedResultCache<number>({ ttlMs: 100, now: () => time })
  const build = () => ++builds
  expect(await Promise.all([cache.get('a', build), cache.get('a', build), cache.get('b', build)])).toEqual([
    1, 1, 2,
  ])
  time = 1099
  expect(await cache.get('a', build)).toBe(1)
  time = 1100
  expect(await cache.get('a', build)).toBe(3)
  cache.invalidate()
  expect(await cache.get('a', build)).toBe(4)

  const fail = () => {
    throw new Error('offline')
  }
  await expect(cache.get('c', fail)).rejects.toThrow('offline')
  expect(await cache.get('c', build)).toBe(5)
})
