/**
 * Changes of files that several programs write. Our own processes take turns by a lock. An engine or a tool knows nothing
 * of it, so the file is looked at once more right before it is replaced.
 */
import { readFile } from 'node:fs/promises'
import { ifMissing } from '../errors'
import { holderHasDied, withLock } from './lock'
import { utf8Text } from './utf8Text'
import { type WriteOptions, writeFileAtomic } from './writeFileAtomic'

const LOCK_PATIENCE_MS = 30_000
const MOST_TRIES = 50

/** Undefined stands for a missing file, and as an answer for leaving the file as it is. */
type TextChange = (text: string | undefined) => string | undefined
type BytesChange = (bytes: Buffer | undefined) => Change | Promise<Change>
type Change = string | Buffer | undefined

/** The change is made again, on the newer text, when somebody else was faster. */
export async function changeText(file: string, change: TextChange, options?: WriteOptions): Promise<void> {
  function changeBytes(bytes: Buffer | undefined): string | undefined {
    const text = bytes && utf8Text(bytes)
    if (bytes && text === undefined) throw new Error(`${file} is not UTF-8 text.`)
    const changed = change(text)
    return changed === text ? undefined : changed
  }
  // Mostly there is nothing to do, and then not even the lock's folder is made.
  if (changeBytes(await readFile(file).catch(ifMissing)) === undefined) return
  const lock = { isStale: holderHasDied, waitMs: LOCK_PATIENCE_MS }
  const turn = await withLock(`${file}.lock`, lock, () => replaceBytes(file, changeBytes, options))
  if (!turn.acquired) throw new Error(`${file} is being changed by another process.`)
}

/** `changeText` without the lock, and for any encoding. */
export async function replaceBytes(file: string, change: BytesChange, options?: WriteOptions): Promise<void> {
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const before = await readFile(file).catch(ifMissing)
    const changed = await change(before)
    if (changed === undefined) return
    let isOvertaken = false
    async function lastLook() {
      const now = await readFile(file).catch(ifMissing)
      isOvertaken = before && now ? !now.equals(before) : now !== before
      return !isOvertaken
    }
    await writeFileAtomic(file, changed, { ...options, lastLook })
    if (!isOvertaken) return
  }
  throw new Error(`${file} is being changed all the time.`)
}
