/** A JSON file whose reader must know why there is nothing to read, and that nobody sets aside when it is broken. */
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { codeOf, messageOf } from '../errors'
import { readText } from './readText'
import { writeFileAtomic } from './writeFileAtomic'

export type StrictJson =
  { ok: true; missing: boolean; json: unknown } | { ok: false; missing: false; corrupt?: true; error: string }

export async function readJsonStrict(path: string, read = readText): Promise<StrictJson> {
  try {
    return { ok: true, missing: false, json: JSON.parse(await read(path)) }
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return { ok: true, missing: true, json: null }
    return error instanceof SyntaxError
      ? { ok: false, missing: false, corrupt: true, error: `corrupt JSON: ${error.message}` }
      : { ok: false, missing: false, error: messageOf(error) }
  }
}

/** Makes the folder where it is missing. */
export async function writeJsonAtomic(path: string, value: unknown): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFileAtomic(path, `${JSON.stringify(value, null, 2)}\n`)
}
