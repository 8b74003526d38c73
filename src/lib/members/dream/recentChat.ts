import type { Project } from '../../../types'
import { isHomePlayerThread } from '../../homePlayer/homePlayerThread'
import { projectForMemberRoot } from '../../projects/projectForMemberRoot'
import type { ThreadStore } from '../../threads/threadStore'

export interface RecentChatNeeds {
  readProjectsAsync: () => Promise<Project[]>
  threads: Pick<ThreadStore, 'listThreadsAsync' | 'readThreadAsync'>
}

/** The last words of the member's two newest chats, as lines of text. */
export const createRecentChatReader =
  ({ readProjectsAsync, threads }: RecentChatNeeds) =>
  async (root: string, slug: string): Promise<string> => {
    const lines: string[] = []
    for (const project of await readProjectsAsync()) {
      if (!(await projectForMemberRoot([project], root))) continue
      const listed = await threads.listThreadsAsync(project.id)
      const theirs = listed.filter(
        chat => !chat.archivedAt && !isHomePlayerThread(chat) && chat.nuvroContext?.teamMember === slug,
      )
      for (const { id } of theirs.slice(0, 2)) {
        const last = (await threads.readThreadAsync(project.id, id))?.messages.slice(-6) ?? []
        for (const { role, text, pending, staysOnDevice } of last)
          if (['user', 'assistant'].includes(role) && typeof text === 'string' && !pending && !staysOnDevice)
            lines.push(`${role}: ${text.slice(0, 1000)}`)
      }
    }
    return lines.join('\n').slice(-4000)
  }
