/**
 * The day that is loaded, and the writes into day folders. No lane waits for the disk, and a failed write loses nothing
 * that is in memory: the next save tries again.
 */
import { readFile, rename } from 'node:fs/promises'
import { codeOf } from '../../../base/errors'
import { inFileQueue, type QueueFileOperation } from '../../../base/files/fileQueue'
import { appendJsonLines } from '../../../base/files/jsonLinesFile'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { isRecord, jsonOf } from '../../../base/json/json'
import { type DayFolder, nightDateKey } from './dayFolder'
import { type DayState, defaultNightState, restoredState } from './dayState'

export interface DayStore {
  /** Undefined until a day is loaded. Stays after a stop. */
  readonly folder: DayFolder | undefined
  /** Empty until a day is loaded. Each load replaces the object. */
  readonly state: DayState
  /** Loads this day, unless `isWanted` says no once the file has been read. */
  load(folder: DayFolder, isWanted?: (state: DayState) => boolean, startedAt?: string): Promise<void>
  /** Writes the whole state, in the file queue's turn for `folder.state`. */
  save(): void
  write(file: string, text: string): void
  append(file: string, row: object): void
  /** Settles when all writes so far are on the disk, or have failed. */
  written(): Promise<void>
}

export function createDayStore(queueFileOperation: QueueFileOperation, now: () => number): DayStore {
  const isoNow = () => new Date(now()).toISOString()
  const underWay = new Set<Promise<void>>()
  let folder: DayFolder | undefined
  let state = defaultNightState(nightDateKey(now()), isoNow())

  function queue(file: string, write: () => Promise<void>): void {
    const done = queueFileOperation(file, write).finally(() => underWay.delete(done))
    underWay.add(done)
  }

  /** An unreadable file is set aside, as it may hold the day's jobs. */
  async function readSaved(file: string) {
    const saved = await readFile(file, 'utf8').then(jsonOf, error => codeOf(error) === 'ENOENT' && {})
    if (isRecord(saved)) return saved
    await rename(file, `${file}.unreadable-${now()}`)
    return {}
  }

  return {
    get folder() {
      return folder
    },
    get state() {
      return state
    },
    load: (wanted, isWanted = () => true, startedAt = isoNow()) =>
      inFileQueue(queueFileOperation, wanted.state, async () => {
        const loaded = restoredState(defaultNightState(wanted.date, startedAt), await readSaved(wanted.state))
        if (isWanted(loaded)) [folder, state] = [wanted, loaded]
      }),
    save() {
      if (!folder) return
      const [file, saved] = [folder.state, state]
      saved.updatedAt = isoNow()
      queue(file, () => writeFileAtomic(file, `${JSON.stringify(saved, null, 2)}\n`))
    },
    write: (file, text) => queue(file, () => writeFileAtomic(file, text)),
    append: (file, row) => queue(file, () => appendJsonLines(file, [row])),
    written: async () => void (await Promise.all(underWay)),
  }
}
