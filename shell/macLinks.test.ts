import { chmodSync, writeFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { temporaryFolder } from '../test/support/temporaryFolder'
import { macLinkOpener } from './macLinks'

afterEach(() => void vi.unstubAllEnvs())

const CHROME = '/Applications/Google Chrome.app'
const OURS = `${CHROME}/Contents/MacOS/Google Chrome`
const ANOTHER_INSTANCE = ['open', '-n', '-a', CHROME, '--args']
const LINK = 'https://nuvro.example/sign-in'

test.skipIf(process.platform === 'win32').each([
  ['the browser that we drive too', LINK, CHROME, undefined, [...ANOTHER_INSTANCE, LINK]],
  ['another browser', LINK, '/Applications/Google Chrome Canary.app', undefined, ['open', LINK]],
  ['Chrome, which is asked for', LINK, CHROME, 'com.google.Chrome', [...ANOTHER_INSTANCE, LINK]],
  [
    'Chrome, which is not installed',
    LINK,
    '',
    'com.google.Chrome',
    ['open', '-b', 'com.google.Chrome', LINK],
  ],
  ['the mail program', 'mailto:ann@nuvro.example', CHROME, undefined, ['open', 'mailto:ann@nuvro.example']],
])('on a Mac a link goes to %s', async (_, link, application, id, expected) => {
  const folder = temporaryFolder()
  writeFileSync(join(folder, 'osascript'), `#!/bin/sh\necho '${application}'\n`)
  chmodSync(join(folder, 'osascript'), 0o755)
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
  vi.stubEnv('HOME', '/home/of/the/demo')
  const { program, args, env } = await macLinkOpener(link, id, OURS)
  expect([program, ...args]).toEqual(expected)
  expect(env).toEqual({ HOME: userInfo().homedir })
})
