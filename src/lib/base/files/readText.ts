import { transcode } from 'node:buffer'
import { readFile } from 'node:fs'
import { promisify } from 'node:util'

const read = promisify(readFile)

/** In bytes. */
const LONG = 2 ** 18

/** For files that are read by the hundred: `fs/promises` makes a handle for each, which costs several times the reading. */
export async function readText(path: string): Promise<string> {
  const bytes = await read(path)
  return bytes.length < LONG ? bytes.toString() : longText(bytes)
}

/** Takes a small part of the time for which `toString` holds up the thread with a few megabytes. */
function longText(bytes: Buffer): string {
  try {
    return transcode(bytes, 'utf8', 'utf16le').toString('utf16le')
  } catch {
    // It refuses a broken character, which the other replaces.
    return bytes.toString()
  }
}
