import { readFile } from 'node:fs'
import { promisify } from 'node:util'

const read = promisify(readFile)

/** In bytes. */
const LONG = 2 ** 20

/** For files that are read by the hundred: `fs/promises` makes a handle for each, which costs several times the reading. */
export async function readText(path: string): Promise<string> {
  const bytes = await read(path)
  const text = bytes.toString()
  // Parsing it will hold up everything else for as long again.
  if (bytes.length > LONG) await new Promise(setImmediate)
  return text
}
