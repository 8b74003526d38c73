import { expect, test } from 'vitest'
import { windowTargetArgs } from '../src/lib/windows/windowTarget'
import { isBridgePage, readWindowTarget } from './windowArguments'

const packaged = 'http://app.localhost/index.html'
const development = 'http://localhost:5173/'

test.each([
  ['the packaged page', packaged, packaged, true],
  ['the packaged page with a query', packaged, `${packaged}?a#b`, true],
  ['another file', packaged, 'http://app.localhost/other.html', false],
  ['the same path on disk', packaged, 'file:///index.html', false],
  ['a page on the web', packaged, 'https://example.com/index.html', false],
  ['any path of the development server', development, 'http://localhost:5173/settings', true],
  ['another port', development, 'http://localhost:5174/', false],
  ['a page without an address', packaged, '', false],
  ['a window made for no address', 'about:blank', 'about:blank', false],
])('%s', (_what, expected, address, hasBridge) => {
  const args = ['--type=renderer', `--nuvro-renderer-url=${expected}`]
  expect(isBridgePage({ isMainFrame: true, address, args })).toBe(hasBridge)
  expect(isBridgePage({ isMainFrame: false, address, args })).toBe(false)
  expect(isBridgePage({ isMainFrame: true, address, args: [] })).toBe(false)
})

test('a page learns what its window was opened on', () => {
  const target = { projectId: 'café, 100 %', threadId: 't1' }
  expect(readWindowTarget(['--type=renderer', ...windowTargetArgs(target)])).toEqual(target)
  expect(readWindowTarget([])).toBe(null)
  expect(readWindowTarget(['--nuvro-window-target=%7Bnot json'])).toBe(null)
})
