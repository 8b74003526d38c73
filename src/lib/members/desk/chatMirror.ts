/** Keeps `chat.md` in the member's folder. All chats with one member write the same file; it is never read back. */
import type { Project, Thread } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { isHomePlayerThread } from '../../homePlayer/homePlayerThread'
import { readText, rm } from '../../projects/ownFiles'
import { resolveProjectDirectoryAsync } from '../../projects/projectPaths'
import { FRONT_DOOR_SLUG } from '../identity'
import { memberThreadHasCommittedMirrorRow, renderMemberChatMarkdown } from './chatMarkdown'
import { CHAT_FILENAME, deskFilePath, replaceDeskFile, writeDeskFile } from './deskFiles'

export function createChatMirror({ readProjectsAsync }: { readProjectsAsync: () => Promise<Project[]> }) {
  const inTurn = createKeyedQueue()

  async function pathOf(thread: Thread, knownRoot?: string | null): Promise<string> {
    if (isHomePlayerThread(thread) || !memberThreadHasCommittedMirrorRow(thread)) return ''
    const root =
      knownRoot ||
      (await resolveProjectDirectoryAsync(
        (await readProjectsAsync()).find(({ id }) => id === thread.projectId)?.path,
      ))
    return root ? deskFilePath(root, thread.nuvroContext?.teamMember, CHAT_FILENAME) : ''
  }

  async function write(thread: Thread, knownRoot?: string | null): Promise<boolean> {
    const path = await pathOf(thread, knownRoot)
    // A save that comes after the member was archived must not bring its folder back. The front door never is.
    const writeFile = thread.nuvroContext?.teamMember === FRONT_DOOR_SLUG ? writeDeskFile : replaceDeskFile
    if (path) await inTurn(path, () => writeFile(path, renderMemberChatMarkdown(thread)))
    return Boolean(path)
  }

  async function remove(thread: Thread): Promise<void> {
    const path = await pathOf(thread)
    if (!path) return
    await inTurn(path, async () => {
      if ((await readText(path)) === renderMemberChatMarkdown(thread)) await rm(path)
    })
  }

  // It is only a copy: a chat is saved or deleted whatever becomes of it.
  return {
    /** True when the file was written. */
    mirrorMemberThreadBestEffort: (thread: Thread, knownRoot?: string | null): Promise<boolean> =>
      write(thread, knownRoot).catch(() => false),
    /** Unless another chat has written it since. */
    removeMemberMirror: (thread: Thread): Promise<void> => remove(thread).catch(() => {}),
  }
}
