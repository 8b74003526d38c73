/** Silent pictures of the screen or the front window, into a file or onto the clipboard. */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isoFileStamp } from '../../../base/text/timeTexts'
import { LISTED_AS } from '../../../security/privacyPanes'
import type { Desktop } from '../desktop'
import { type Done, fail } from '../outcome'
import { frontVoiceWindowBounds } from '../pointer/geometry'

const SUBJECTS = {
  screen: { name: 'Screenshot', spoken: 'screenshot' },
  window: { name: 'Window screenshot', spoken: 'current window screenshot' },
}

type Subject = keyof typeof SUBJECTS

export async function captureVoiceScreenshot(desktop: Desktop, subject: Subject): Promise<Done> {
  const { name, spoken } = SUBJECTS[subject]
  desktop.mac.require(`${name} capture requires macOS.`)
  const { args, facts } = await regionOf(desktop, subject)
  const path = join(desktop.screenshotFolder, `voice-screenshot-${isoFileStamp()}.png`)
  await mkdir(desktop.screenshotFolder, { recursive: true })
  await capture(desktop, [...args, path], `${name} capture failed.`)
  await desktop.approveReadPath(path)
  return { message: `Captured ${spoken} at ${path}.`, observed: { path, ...facts } }
}

export async function captureVoiceScreenshotClipboard(desktop: Desktop, subject: Subject): Promise<Done> {
  const { name, spoken } = SUBJECTS[subject]
  desktop.mac.require(`${name} clipboard capture requires macOS.`)
  const { args, facts } = await regionOf(desktop, subject)
  await capture(desktop, ['-c', ...args], `${name} clipboard capture failed.`)
  return { message: `Copied ${spoken} to clipboard.`, observed: { destination: 'clipboard', ...facts } }
}

async function capture({ mac, access }: Desktop, args: string[], otherwise: string): Promise<void> {
  // Without permission the picture shows only the wallpaper, and no error.
  if ((await access.computerUsePermissionStatus()).screenRecording === 'denied') {
    void access.prompt('screen')
    fail(`Allow Screen Recording for Nuvro in System Settings first. ${LISTED_AS}`)
  }
  await mac.runQuickProcess('screencapture', ['-x', ...args], otherwise, 8000)
}

async function regionOf(desktop: Desktop, subject: Subject) {
  if (subject === 'screen') return { args: [] }
  const bounds = await frontVoiceWindowBounds(desktop)
  const [x, y] = [bounds.x, bounds.y].map(Math.round)
  const [width, height] = [bounds.width, bounds.height].map(size => Math.max(1, Math.round(size)))
  return { args: ['-R', [x, y, width, height].join(',')], facts: { windowBounds: { x, y, width, height } } }
}
