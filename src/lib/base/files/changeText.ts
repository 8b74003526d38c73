/**
 * Changes of files that several programs write. Our own processes take turns by a lock. An engine or a tool knows nothing
 * of it, so the file is looked at once more right before it is replaced.
 */
import { readFile } from 'node:fs/promises'
import { ifMissing } from '../errors'
import { holderHasDied, withLock } from './lock'
import { utf8Text } from './utf8Text'
import { type WriteOptions, writeFileAtomic } from './writeFileAtomic'

const LOCK_PATIENCE_MS = 10_000
const MOST_TRIES = 50

/** Answers the file's text afterwards. The change is made again when somebody else was faster; undefined leaves the file. */
export async function changeText(
  file: string,
  change: (text: string | undefined) => string | undefined,
  options?: WriteOptions,
): Promise<string | undefined> {
  const turn = await withLock(
    `${file}.lock`,
    { isStale: holderHasDied, waitMs: LOCK_PATIENCE_MS },
    async () => {
      let text: string | undefined
      await replaceBytes(
        file,
        bytes => {
          const before = bytes && utf8Text(bytes)
          if (bytes && before === undefined) throw new Error(`${file} is not UTF-8 text.`)
          const changed = change(before)
          text = changed ?? before
          return changed === before ? undefined : changed
        },
        options,
      )
      return text
    },
  )
  if (!turn.acquired) throw new Error(`${file} is being changed by another process.`)
  return turn.value
}

/** The same among others' programs only, and for any bytes. */
export async function replaceBytes(
  file: string,
  change: (bytes: Buffer | undefined) => string | Buffer | undefined | Promise<string | Buffer | undefined>,
  options?: WriteOptions,
): Promise<void> {
  const read = () => readFile(file).catch(ifMissing)
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const before = await read()
    const changed = await change(before)
    if (changed === undefined) return
    let isOvertaken = false
    async function lastLook() {
      const now = await read()
      isOvertaken = before && now ? !now.equals(before) : now !== before
      return !isOvertaken
    }
    await writeFileAtomic(file, changed, { ...options, lastLook })
    if (!isOvertaken) return
  }
  throw new Error(`${file} is being changed all the time.`)
}
