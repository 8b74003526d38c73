/** A member's chats go into the archive with it, come back with it and are deleted with it. Every failure is told. */
import { realpath } from 'node:fs/promises'
import type { Project, Thread } from '../../../types'
import { folderOf } from '../../projects/projectPaths'
import { isChatOfMember } from '../../threads/memberRooms'
import type { ThreadStore } from '../../threads/threadStore'

export interface MemberChatsNeeds {
  readProjectsAsync: () => Promise<Project[]>
  threads: Pick<ThreadStore, 'listThreadsAsync' | 'readThreadAsync' | 'updateThreadFile' | 'deleteThreadFile'>
  now?: () => number
}

type Chat = Pick<Thread, 'id' | 'nuvroContext' | 'archivedAt'>

export type MemberChats = ReturnType<typeof createMemberChats>

export function createMemberChats({ readProjectsAsync, threads, now = Date.now }: MemberChatsNeeds) {
  /** The chats of all projects in this folder. Opens only those whose row `mayCount`. */
  async function* chatsIn(root: string, mayCount: (row: Chat) => unknown = () => true) {
    const folder = await realpath(root)
    for (const project of await readProjectsAsync()) {
      const path = folderOf(project)
      if (!path || (await realpath(path).catch(() => path)) !== folder) continue
      for (const { id } of (await threads.listThreadsAsync(project.id)).filter(mayCount)) {
        const chat = await threads.readThreadAsync(project.id, id, { strict: true })
        if (chat) yield { projectId: project.id, chat }
      }
    }
  }

  return {
    async archive(root: string, archiveId: string, slug: string): Promise<void> {
      for await (const { projectId, chat } of chatsIn(root, row => isChatOfMember(row, slug))) {
        await threads.updateThreadFile(
          projectId,
          chat.id,
          stored =>
            stored && {
              ...stored,
              memberArchiveId: archiveId,
              memberPreviousArchivedAt: stored.archivedAt ?? null,
              archivedAt: now(),
            },
        )
      }
    },

    /** A chat that the person had archived before stays archived. */
    async restore(root: string, archiveId: string): Promise<void> {
      for await (const { projectId, chat } of chatsIn(root)) {
        if (chat.memberArchiveId !== archiveId) continue
        await threads.updateThreadFile(projectId, chat.id, stored => {
          if (!stored) return null
          const { memberArchiveId: _, memberPreviousArchivedAt = null, ...restored } = stored
          return { ...restored, archivedAt: memberPreviousArchivedAt }
        })
      }
    },

    async remove(root: string, archiveId: string): Promise<void> {
      for await (const { projectId, chat } of chatsIn(root)) {
        if (chat.memberArchiveId === archiveId) await threads.deleteThreadFile(projectId, chat.id)
      }
    },
  }
}
