/** The person's key for Muse. Its file is shared with the product's command-line tool, which reads it as it stands. */
import { readFileSync } from 'node:fs'
import { lstat, mkdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { MuseReadiness } from '../../../types'
import { ifMissing } from '../../base/errors'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { hasText, recordOf, trimmedTextOf } from '../../base/json/fields'

const LONGEST_KEY = 8192

const keyFile = (home: string) => join(home, '.nuvro', 'muse.json')

/** Empty when there is none, or its file can't be read. */
export function readMuseKey(home: string, env: NodeJS.ProcessEnv): string {
  if (hasText(env.MODEL_API_KEY)) return env.MODEL_API_KEY.trim()
  try {
    return trimmedTextOf(JSON.parse(readFileSync(keyFile(home), 'utf8')).api_key)
  } catch {
    return ''
  }
}

/** Doesn't ask the service. */
export function museConnectionStatus(home: string, env: NodeJS.ProcessEnv): MuseReadiness {
  return readMuseKey(home, env)
    ? {
        ok: true,
        status: 'ok',
        auth: null,
        detail: 'API key added. Connection is checked on your first reply.',
      }
    : { ok: false, status: 'missing', auth: null, detail: 'Connect Muse with your API key.' }
}

/** Keeps the file's other fields. Refuses links, which could take the key to where others can read it. */
export async function saveMuseConnection(home: string, key: unknown): Promise<void> {
  if (!hasText(key) || key.length > LONGEST_KEY || /[\r\n]/.test(key))
    throw new Error('Enter a valid API key.')
  const file = keyFile(home)
  await mkdir(dirname(file), { recursive: true, mode: 0o700 })
  if ((await lstat(dirname(file))).isSymbolicLink()) throw new Error('The settings folder cannot be a link.')
  const existing = await lstat(file).catch(ifMissing)
  if (existing && !existing.isFile()) throw new Error('The Muse settings file cannot be a link.')
  const others = existing && recordOf(JSON.parse(await readFile(file, 'utf8')))
  await writeFileAtomic(file, JSON.stringify({ ...others, api_key: key.trim() }), {
    mode: 0o600,
    replaceLink: true,
  })
}
