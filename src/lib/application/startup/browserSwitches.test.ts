import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { browserSwitches } from './browserSwitches'

const caches = [
  ['disk-cache-size', '134217728'],
  ['media-cache-size', '33554432'],
]
const ownKeychain = [['use-mock-keychain'], ['password-store', 'basic']]

test.each([
  ["a person's launch", {}, []],
  ['a self-test', { selfTest: true }, ownKeychain],
  [
    'a self-test that may ask for the keychain',
    { selfTest: true, env: { TARQUEN_ALLOW_MAC_KEYCHAIN: '1' } },
    [],
  ],
  [
    'a development build on macOS',
    { isPackaged: false, platform: 'darwin' as const },
    [['use-mock-keychain']],
  ],
  ['a benchmark', { env: { TARQUEN_BENCH: '1' } }, [['remote-debugging-port', '0']]],
  ['a benchmark switched on in other words', { env: { TARQUEN_BENCH: 'true' } }, []],
  ['the self-test of the voice in the copy that people run', { env: { TARQUEN_VOICE_SMOKE: '1' } }, []],
])('the browser of %s', (_, launch, more) => {
  const usual = { env: {}, platform: 'linux' as const, isPackaged: true, selfTest: false }
  expect(browserSwitches({ ...usual, ...launch })).toEqual([...caches, ...more])
})

test('on a Mac the browser uses the person’s keychain, and none in the demo, whose home folder has none', () => {
  const HOME = temporaryFolder()
  const switches = () =>
    browserSwitches({ env: { HOME }, platform: 'darwin', isPackaged: true, selfTest: false })
  expect(switches()).toEqual([...caches, ['use-mock-keychain']])
  mkdirSync(join(HOME, 'Library/Keychains'), { recursive: true })
  expect(switches()).toEqual(caches)
})

test('the self-test of the voice hears a file instead of the person', () => {
  const env = { TARQUEN_VOICE_SMOKE: '1', TARQUEN_VOICE_SMOKE_AUDIO_FILE: '/sounds/hello.wav' }
  expect(browserSwitches({ env, platform: 'linux', isPackaged: false, selfTest: true })).toEqual(
    expect.arrayContaining([
      ['use-fake-device-for-media-stream'],
      ['use-file-for-fake-audio-capture', '/sounds/hello.wav'],
    ]),
  )
})
