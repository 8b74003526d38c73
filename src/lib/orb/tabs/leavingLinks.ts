/** A link opens outside the orb only after a question, and never with an orb's key in it. */
import type { MessageBoxOptions } from '../../../../shell/dialog/messageBox'
import { clipText } from '../../base/text/plainText'
import { isOrbKey } from '../servers/orbLink'

const MOST_READINGS = 8
const LONGEST_SHOWN = 2000

/** Null for a link that must not be opened. The first button opens it. */
export function linkQuestion(address: string, keys: readonly string[]): MessageBoxOptions | null {
  if (!URL.canParse(address)) return null
  const { protocol, username, password, host, href } = new URL(address)
  if (!/^https?:$/.test(protocol) || username || password) return null
  if ([address, href].some(text => carriesOrbKey(text, keys))) return null
  return {
    type: 'question',
    title: 'Orb',
    message: `Open ${host} in your browser?`,
    detail: clipText(href, LONGEST_SHOWN),
    buttons: ['Open in browser', 'Cancel'],
    defaultId: 1,
    cancelId: 1,
  }
}

/** Also finds a key in another case, percent-encoded several times, or in base64 or hex at any offset. */
export function carriesOrbKey(text: string, keys: readonly string[]): boolean {
  const wanted = keys.filter(isOrbKey).map(key => key.toLowerCase())
  return percentReadings(text)
    .flatMap(reading => [reading, ...decodedRuns(reading)])
    .some(reading => wanted.some(key => reading.toLowerCase().includes(key)))
}

function percentReadings(text: string): string[] {
  const readings = [text]
  while (readings.length < MOST_READINGS) {
    // Decodes single bytes: a key is ASCII, and a malformed escape beside it must not hide it.
    const next = readings
      .at(-1)!
      .replace(/%([\da-f]{2})/gi, (_, byte) => String.fromCharCode(Number.parseInt(byte, 16)))
    if (next === readings.at(-1)) break
    readings.push(next)
  }
  return readings
}

function decodedRuns(text: string): string[] {
  const decode = (runs: RegExp, encoding: BufferEncoding, offsets: number[]) =>
    (text.match(runs) ?? []).flatMap(run =>
      offsets.map(offset => Buffer.from(run.slice(offset), encoding).toString('latin1')),
    )
  return [...decode(/[\w+/-]{16,}/g, 'base64', [0, 1, 2, 3]), ...decode(/[\da-f]{32,}/gi, 'hex', [0, 1])]
}
