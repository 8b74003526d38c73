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
  return {
    /** Empty without a record, or when the file can't be read. The next change sets such a file aside. */
    read: async (key: string): Promise<Fields> =>
      recordOf((await links.read().catch(() => undefined))?.[key]),

    all: async (): Promise<[key: string, link: Fields][]> =>
      Object.entries((await links.read().catch(() => undefined)) ?? {}).map(([key, link]) => [
        key,
        recordOf(link),
      ]),

    /** Undefined removes the record. */
    change: (key: string, work: (link: Fields) => Fields | undefined) =>
      links.change(all => ({ ...all, [key]: work(recordOf(all[key])) })),

    async move(from: string, to: string): Promise<void> {
      if ((await links.read())[from])
        await links.change(({ [from]: link, ...others }) => ({ ...others, [to]: link }))
    },
  }
}
