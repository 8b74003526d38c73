/** Keeps `chat.md` in the member's folder. All chats with one member write the same file; it is never read back. */
import type { Project, Thread } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { isHomePlayerThread } from '../../homePlayer/homePlayerThread'
import { resolveProjectDirectoryAsync } from '../../projects/projectPaths'
import { FRONT_DOOR_SLUG } from '../identity'
import { memberThreadHasCommittedMirrorRow, renderMemberChatMarkdown } from './chatMarkdown'
import { CHAT_FILENAME, deskFilePath, replaceDeskFile, writeDeskFile } from './deskFiles'

export function createChatMirror({ readProjectsAsync }: { readProjectsAsync: () => Promise<Project[]> }) {
  const inTurn = createKeyedQueue()

  async function writeMemberChatMirror(thread: Thread, knownRoot?: string | null): Promise<boolean> {
    if (isHomePlayerThread(thread) || !memberThreadHasCommittedMirrorRow(thread)) return false
    const root =
      knownRoot ||
      (await resolveProjectDirectoryAsync(
        (await readProjectsAsync()).find(({ id }) => id === thread.projectId)?.path,
      ))
    const slug = thread.nuvroContext?.teamMember
    const path = root && deskFilePath(root, slug, CHAT_FILENAME)
    // A save that comes after the member was archived must not bring its folder back. The front door never is.
    const write = slug === FRONT_DOOR_SLUG ? writeDeskFile : replaceDeskFile
    if (path) await inTurn(path, () => write(path, renderMemberChatMarkdown(thread)))
    return Boolean(path)
  }

  /** True when the file was written. It is only a copy: a chat is saved whatever becomes of it. */
  return (thread: Thread, knownRoot?: string | null): Promise<boolean> =>
    writeMemberChatMirror(thread, knownRoot).catch(() => false)
}
