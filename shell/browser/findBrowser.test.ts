import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../test/support/temporaryFolder'
import { findBrowser, snapBehind } from './findBrowser'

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
  [
    'a snap where there is nothing else',
    'linux',
    { PATH: '/bin:/snap/bin' },
    ['/snap/bin/chromium'],
    '/snap/bin/chromium',
  ],
  [
    'anything before a snap',
    'linux',
    { PATH: '/snap/bin:/bin' },
    ['/snap/bin/chromium', '/bin/google-chrome'],
    '/bin/google-chrome',
  ],
  ['no command whose snap is missing', 'linux', { PATH: '/bin' }, ['/bin/chromium-browser'], undefined],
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
  expect(
    findBrowser({
      platform,
      env,
      canRun: file => installed.includes(file),
      snapOf: file => (/^\/snap|-browser$/.test(file) ? 'chromium' : undefined),
    }),
  ).toBe(found)
})

test('Ubuntu’s own command is known as a snap', () => {
  const command = join(temporaryFolder(), 'chromium-browser')
  writeFileSync(command, '#!/bin/sh\nexec /snap/bin/chromium "$@"\n')
  expect([command, '/snap/bin/brave', process.execPath].map(snapBehind)).toEqual([
    'chromium',
    'brave',
    undefined,
  ])
})
