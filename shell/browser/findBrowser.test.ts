import { expect, test } from 'vitest'
import { findBrowser } from './findBrowser'

const edge = 'C:\\Programs/Microsoft/Edge/Application/msedge.exe'
const macChrome = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'

test.each([
  ['one that is named', 'linux', { TARQUEN_BROWSER_BIN: ' /own/browser ', PATH: '/bin' }, [], '/own/browser'],
  [
    'the first on PATH',
    'linux',
    { PATH: '/bin:/opt/bin' },
    ['/opt/bin/chromium', '/bin/google-chrome'],
    '/opt/bin/chromium',
  ],
  ['a package of its own', 'linux', { PATH: '/bin' }, ['/snap/bin/chromium'], '/snap/bin/chromium'],
  [
    'an application on macOS',
    'darwin',
    { HOME: '/Users/me', PATH: '/bin' },
    [macChrome, '/bin/chromium'],
    macChrome,
  ],
  ['what Windows brings', 'win32', { ProgramFiles: 'C:\\Programs' }, [edge], edge],
  ['none', 'linux', { PATH: '/bin' }, [], undefined],
] as const)('finds %s', (_what, platform, env, installed: readonly string[], found) => {
  expect(findBrowser({ platform, env, canRun: file => installed.includes(file) })).toBe(found)
})
