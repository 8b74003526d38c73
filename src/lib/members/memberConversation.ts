/** Which of a project's chats is the one with a member. Older projects have it under another id than the desk's. */
import type { ThreadSummary } from '../../types'

/** The chat whose engine the member works with: its desk, else its latest live chat. */
export function memberConversationForWork(
  threads: readonly ThreadSummary[],
  slug: string,
  deskId: string,
): ThreadSummary | undefined {
  const isDesk = ({ id, nuvroContext }: ThreadSummary) => id === deskId || nuvroContext?.deskKey === deskId
  return threads
    .filter(({ id, archivedAt }) => !archivedAt && !id.startsWith('task_'))
    .filter(thread => isDesk(thread) || thread.nuvroContext?.teamMember === slug)
    .sort((one, other) => +isDesk(other) - +isDesk(one) || (other.updatedAt || 0) - (one.updatedAt || 0))[0]
}

/** The chat that a window shows as the member's desk: never one that was begun beside it. */
export const findMemberDeskThread = (threads: readonly ThreadSummary[], slug: string, deskKey: string) =>
  memberConversationForWork(
    threads.filter(
      ({ id, nuvroContext }) => !id.startsWith('t_member_') && !nuvroContext?.separateMemberChat,
    ),
    slug,
    deskKey,
  )
