/** How the browser that draws the windows is set up for this launch. All of it must be known before it starts. */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'

export interface BrowserSwitchesNeeds {
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
  isPackaged: boolean
  selfTest: boolean
}

type Switch = [name: string, value?: string]

const MIB = 1024 * 1024

export function browserSwitches({ env, platform, isPackaged, selfTest }: BrowserSwitchesNeeds): Switch[] {
  const switches: Switch[] = [
    ['disk-cache-size', String(128 * MIB)],
    ['media-cache-size', String(32 * MIB)],
  ]
  const onMac = platform === 'darwin'
  // A test copy must not make the system ask the person for the keychain.
  if (
    env.TARQUEN_ALLOW_MAC_KEYCHAIN !== '1' &&
    (selfTest || (onMac && (!isPackaged || lacksKeychain(env))))
  ) {
    switches.push([MOCK_KEYCHAIN])
    if (platform === 'linux') switches.push(['password-store', 'basic'])
  }
  // Lets a benchmark or a test drive the pages from outside, over a loopback port that the system picks.
  if (env.TARQUEN_BENCH === '1') switches.push(['remote-debugging-port', '0'])
  if (env.TARQUEN_VOICE_SMOKE === '1' && !isPackaged) switches.push(...fakeMicrophone(env))
  return switches
}

export const MOCK_KEYCHAIN = 'use-mock-keychain'

/**
 * A Mac looks for the keychain in the home folder. The demo has a home folder of its own, without one, and there macOS
 * would offer to reset the person's keychains.
 */
const lacksKeychain = ({ HOME = homedir() }: NodeJS.ProcessEnv) =>
  !existsSync(join(HOME, 'Library/Keychains'))

function fakeMicrophone({ TARQUEN_VOICE_SMOKE_AUDIO_FILE: sound }: NodeJS.ProcessEnv): Switch[] {
  return [
    ['no-sandbox'],
    ['use-fake-device-for-media-stream'],
    ['use-fake-ui-for-media-stream'],
    ['autoplay-policy', 'no-user-gesture-required'],
    ...(sound ? [['use-file-for-fake-audio-capture', resolve(sound)] satisfies Switch] : []),
  ]
}
