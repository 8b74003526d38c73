import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { isIsolatedUpdateTest, resolveUpdateFeedUrl } from './feedUrl'

const defaultFeed = 'https://updates.nuvro.example/mac'

test.each([
  ['http://127.0.0.1:8/feed/', false, false, 'http://127.0.0.1:8/feed'],
  ['http://127.0.0.1:8/', true, true, 'http://127.0.0.1:8'],
  ['https://other.example/mac', true, false, defaultFeed],
  ['https://me@other.example/mac', false, false, defaultFeed],
  ['https://other.example/mac?key=1', false, false, defaultFeed],
  ['file:///feed', false, false, defaultFeed],
  ['no address', false, false, defaultFeed],
])('%s, packaged %s, in a test %s: %s', (override, packaged, isolatedTest, feed) => {
  expect(resolveUpdateFeedUrl(override, { packaged, isolatedTest, defaultFeed })).toBe(feed)
})

test('only a test on a temporary folder of its own is isolated', () => {
  const temporary = temporaryFolder()
  const own = join(temporary, 'own')
  const isolated = (named: string, inEffect = named, NODE_ENV = 'test') =>
    isIsolatedUpdateTest(
      { NODE_ENV, TARQUEN_UPDATE_SMOKE: '1', TARQUEN_UPDATE_SMOKE_USER_DATA: named },
      inEffect,
      temporary,
    )
  expect(isolated(own)).toBe(true)
  expect(isolated(own, own, 'production')).toBe(false)
  expect(isolated(own, join(temporary, 'other'))).toBe(false)
  for (const named of [temporary, `${temporary}-beside`, `${temporary}/..`, 'own'])
    expect(isolated(named)).toBe(false)
})
