import { join } from 'node:path'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createLinkFile } from '../../src/lib/docs/linkFile'
import { createSharedCopies } from '../../src/lib/docs/sharedCopies'
import { temporaryFolder } from './temporaryFolder'

/** The memory of shared copies, and the replaced texts that went into a document's history. */
export function sharedCopiesAtWork() {
  const kept: string[] = []
  const sharedCopies = createSharedCopies({
    seen: createLinkFile(join(temporaryFolder(), 'shared.json'), createFileQueue().queueFileOperation),
    keepDraft: async (path, text) => void kept.push(`${path}: ${text}`),
  })
  return { sharedCopies, kept }
}
