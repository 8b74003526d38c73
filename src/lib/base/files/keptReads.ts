import type { Thread } from '../../types'
import { fileVersion } from './fileVersion'

const MOST = 3

/**
 * The chats that were last read or written, as they lie on the disk. A turn saves its chat several times, and to read a
 * long one each time would hold up everything else. Their records are everybody's: nobody may change them.
 */
export function createLatestChats(read: (file: string) => Promise<Thread | null>) {
  const chats = new Map<string, { version: string; thread: Thread }>()

  function keep(file: string, version: string, thread: Thread): void {
    chats.delete(file)
    chats.set(file, { version, thread })
    if (chats.size > MOST) chats.delete(chats.keys().next().value!)
  }

  return {
    async read(file: string): Promise<Thread | null> {
      const version = fileVersion(file)
      const held = chats.get(file)
      const thread = version && held?.version === version ? held.thread : await read(file)
      if (thread) keep(file, version, thread)
      else chats.delete(file)
      return thread
    },

    /** Right after the file was replaced by it. */
    noteWritten: (file: string, thread: Thread): void => keep(file, fileVersion(file), thread),
  }
}
