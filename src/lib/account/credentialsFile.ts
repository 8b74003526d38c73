/**
 * The file in which the person's sign-in is saved. The product's command-line tool reads and writes it too, at any
 * moment and without asking.
 */
import { readFile, rm, writeFile } from 'node:fs/promises'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { inFileQueue } from '../base/files/fileQueue'
import { watchFile } from '../base/files/watchFile'
import { writeFileAtomic } from '../base/files/writeFileAtomic'
import { isRecord, jsonOf } from '../base/json/json'
import { getNuvroCredentialsPath, type NuvroCredentials, normalizeNuvroCredsPayload } from './credentials'

/** What the file holds. It is unreadable while the command-line tool is in the middle of writing it. */
export type SavedSignIn =
  | { state: 'missing' | 'unreadable' }
  | { state: 'read'; record: Record<string, unknown>; credentials: NuvroCredentials }

export interface CredentialsFile {
  read: () => Promise<SavedSignIn>
  watch: (changed: () => void) => () => void
  /** Runs `work` while nobody else in this application changes the file, and answers or fails as it does. */
  change: <Result>(work: (file: CredentialsWriter) => Promise<Result>) => Promise<Result>
}

export interface CredentialsWriter {
  write: (record: object) => Promise<void>
  remove: () => Promise<void>
}

export interface CredentialsFileNeeds {
  home: string
  queueFileOperation: QueueFileOperation
}

export function createCredentialsFile({ home, queueFileOperation }: CredentialsFileNeeds): CredentialsFile {
  const path = getNuvroCredentialsPath(home)

  const writer: CredentialsWriter = {
    write: record => writeFileAtomic(path, JSON.stringify(record, null, 2), { mode: 0o600 }),
    // A file that can't be deleted can often still be emptied.
    remove: () => rm(path, { force: true }).catch(() => writeFile(path, '{}')),
  }

  return {
    async read() {
      try {
        const record = jsonOf(await readFile(path, 'utf8'))
        if (!isRecord(record)) return { state: 'unreadable' }
        return { state: 'read', record, credentials: normalizeNuvroCredsPayload(record) }
      } catch (error) {
        return { state: (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'missing' : 'unreadable' }
      }
    },

    watch: changed => watchFile(path, changed),

    change: work => inFileQueue(queueFileOperation, path, () => work(writer), 'credentials file busy'),
  }
}
