/**
 * A file of the application's own that holds one value as JSON. Changes run one after another, each on what the one
 * before it left, and replace the file in one step. Unlike the queue they run in, they tell when they fail.
 */
import { copyFile, readFile } from 'node:fs/promises'
import { jsonOf } from '../json/json'
import type { QueueFileOperation } from './fileQueue'
import { inFileQueue } from './fileQueue'
import { writeFileAtomic } from './writeFileAtomic'

export interface JsonFileNeeds<Value> {
  file: string
  /** What a missing file stands for. */
  empty: Value
  /** Takes what was parsed; undefined when it is no such value. */
  valueIn: (json: unknown) => Value | undefined
  queueFileOperation: QueueFileOperation
  /** The file's permissions, when they aren't the usual ones. */
  mode?: number
  now?: () => number
}

export function createJsonFile<Value>(needs: JsonFileNeeds<Value>) {
  const { file, empty, valueIn, queueFileOperation, mode, now = Date.now } = needs

  /** As last read or written: it outlives a file that is damaged from outside while the application runs. */
  let latest: Value | undefined

  /** Takes over what the file holds, and tells whether it could be understood. */
  async function load(): Promise<boolean> {
    const value = await readFile(file, 'utf8').then(
      text => valueIn(jsonOf(text)),
      error => {
        if (error.code === 'ENOENT') return empty
        throw error
      },
    )
    latest = value ?? latest
    return value !== undefined
  }

  return {
    async read(): Promise<Value> {
      await load()
      if (latest === undefined) throw new Error(`${file} is unreadable.`)
      return latest
    },

    /** Answers the new value once it is on the disk. What `work` throws leaves the file as it is. */
    change(work: (value: Value) => Value | Promise<Value>): Promise<Value> {
      return inFileQueue(queueFileOperation, file, async () => {
        const isReadable = await load()
        const changed = await work(latest ?? empty)
        // What can't be read may be a later release's, or a slip of somebody's hand: none of it must be lost.
        if (!isReadable) await copyFile(file, `${file}.unreadable-${now()}`)
        await writeFileAtomic(file, JSON.stringify(changed, null, 2), { mode })
        latest = changed
        return changed
      })
    },
  }
}
