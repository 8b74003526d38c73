import type { ThreadSummary } from '../../types'
import { sortedBy } from '../base/lists'
import { normalizeGoalKey as normalForm } from './model/shared/text'

type Chat = Pick<ThreadSummary, 'id'> & Partial<ThreadSummary>

/** A member's chats, the best one to open first: one with tasks, one about something, and only then the desk. */
export function sortTeamHubMemberThreadsForOpen<Thread extends Chat>(
  threads: readonly Thread[],
  slug: string,
  deskId?: string,
): Thread[] {
  const isDesk = ({ id, nuvroContext }: Chat) =>
    Boolean(deskId) && [id, nuvroContext?.deskKey].includes(deskId)
  const names = [slug, slug.replace(/[-_]+/g, ' ')]
  const genericTitles = ['', ...names, ...names.map(name => `Working with ${name}`)].map(normalForm)
  return sortedBy(
    threads.filter(
      thread => !thread.archivedAt && (thread.nuvroContext?.teamMember === slug || isDesk(thread)),
    ),
    thread => -(thread.nuvroContext?.linkedTasks?.length ?? 0),
    thread => Number(genericTitles.includes(normalForm(thread.title))),
    thread => Number(isDesk(thread)),
    thread => -(thread.updatedAt ?? 0),
  )
}
