import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { findBrowser } from '../../../../shell/browser/findBrowser'
import type { MacAnswer } from '../../mac/fakeMac'
import { frontBrowser, launchPageBrowser, relayTo } from '../../mac/frontBrowser'
import { browserWithMicrophone } from '../../microphone'
import { startFakeSite } from '../../site'
import { type VoicePeer, voiceService } from '../../voice/voiceService'
import type { DemoArea, Settings } from '../area'

const READING_MS = 2500
const ON_THE_PAGE = ['Set the name field to Ann.', 'Check the newsletter checkbox.']

/**
 * Press the voice button of the composer. The stand-in understands no speech, so it plays both sides.
 * The questions, the scripts and the page are real; the Mac between them is pretended.
 */
export const demo: DemoArea = {
  start({ home, fakes }) {
    const folder = join(home, '.voice-stand-ins')
    const programs = ['osascript', 'open', 'screencapture']
    rmSync(folder, { recursive: true, force: true })
    mkdirSync(folder)
    for (const name of programs) symlinkSync(join(fakes, 'mac/program.js'), join(folder, name))
    writeFileSync(
      join(folder, 'machine.json'),
      JSON.stringify({ platform: 'darwin', arch: 'arm64', programs }),
    )

    voiceService.speaksResults = true
    voiceService.onStart = peer => void talk(peer, folder)
    const settings: Settings = { TARQUEN_FAKE_VOICE_MACHINE: folder }
    // Nobody listens, and such a computer often has no microphone.
    if (process.platform === 'linux' && findBrowser())
      settings.TARQUEN_BROWSER_BIN = browserWithMicrophone(folder)
    return settings
  },
}

async function talk(peer: VoicePeer, mac: string): Promise<void> {
  peer.say(
    'This demo neither hears nor sounds, so I will put the words into your mouth. The Mac is pretended.',
  )
  await hear(peer, 'Set the volume to 30.')
  if (peer.status !== 'active') return
  peer.say('I am opening a form in a browser, as if it were your own.')
  try {
    await showForm(peer, mac)
    for (const sentence of ON_THE_PAGE) await hear(peer, sentence)
  } catch {
    peer.say('That browser did not open.')
  }
  await hear(peer, 'Which beds need water today?')
}

async function hear(peer: VoicePeer, sentence: string): Promise<void> {
  await pause(READING_MS, undefined, { ref: false })
  await Promise.race([peer.hear(sentence), peer.ended])
}

/** Until the conversation ends. */
async function showForm(peer: VoicePeer, mac: string): Promise<void> {
  const chromium = await launchPageBrowser({
    headless: false,
    args: ['--window-size=500,420', '--window-position=0,0'],
    // The application replaces this process, and gets the signals.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  })
  void peer.ended.then(() => chromium.close())
  const page = await chromium.newPage({ viewport: null })
  const [site, relay] = await Promise.all([startFakeSite(), relayTo(frontBrowser(page).osascript)])
  const answerWith = (...answers: MacAnswer[]) =>
    writeFileSync(join(mac, 'osascript.answers.json'), JSON.stringify(answers))
  answerWith({ when: 'tell application', relay: relay.url }, { when: 'Application(', relay: relay.url })
  void peer.ended.then(() => {
    answerWith()
    site.close()
    relay.close()
  })
  await page.goto(`${site.url}/order`)
}
