import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from '../../shell/browser/findBrowser'

const RATE = 48_000

/** For TARQUEN_BROWSER_BIN. Only the device is pretended: the application still decides on the permission. */
export function browserWithMicrophone(folder: string, { isLoud = false } = {}): string {
  const [browser, sound] = [join(folder, 'browser'), join(folder, 'call.wav')]
  writeFileSync(sound, call(isLoud ? 12_000 : 0))
  const switches = `--use-fake-device-for-media-stream --use-file-for-fake-audio-capture="${sound}"`
  writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" ${switches} "$@"\n`, { mode: 0o755 })
  return browser
}

/** Rises and falls: a steady tone would be filtered out as noise. */
function call(volume: number): Buffer {
  let phase = 0
  const samples = Int16Array.from({ length: RATE * 2 }, (_, index) => {
    phase += (2 * Math.PI * (600 + 400 * Math.sin((2 * Math.PI * index) / RATE))) / RATE
    return volume * (Math.sin(phase) + Math.sin(2 * phase))
  })
  // One channel of 16 bits; the dots are the numbers below.
  const header = Buffer.from('RIFF....WAVEfmt \x10\0\0\0\x01\0\x01\0........\x02\0\x10\0data....', 'latin1')
  const numbers = { 4: 36 + samples.byteLength, 24: RATE, 28: RATE * 2, 40: samples.byteLength }
  for (const [at, number] of Object.entries(numbers)) header.writeUInt32LE(number, Number(at))
  return Buffer.concat([header, Buffer.from(samples.buffer)])
}
