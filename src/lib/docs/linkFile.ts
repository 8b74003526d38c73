/** A file that says where on the web each document went. A change rereads it and touches one record. */
import type { QueueFileOperation } from '../base/files/fileQueue'
import { createJsonFile } from '../base/files/jsonFile'
import { type Fields, recordOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'

export type LinkFile = ReturnType<typeof createLinkFile>

export function createLinkFile(file: string, queueFileOperation: QueueFileOperation) {
  const links = createJsonFile<Fields>({
    file,
    empty: {},
    valueIn: json => (isRecord(json) ? json : undefined),
    queueFileOperation,
  })
  /** Empty when the file can't be read. The next change sets such a file aside. */
  const all = (): Promise<Fields> => links.read().catch(() => ({}))
  return {
    all,

    /** Empty without a record. */
    read: async (key: string): Promise<Fields> => recordOf((await all())[key]),

    /** Replaces the record. Without a `link` it goes. */
    write: (key: string, link: Fields | undefined) => links.change(all => ({ ...all, [key]: link })),

    change: links.change,
  }
}
