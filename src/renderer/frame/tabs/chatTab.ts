import type { WindowChatTabs } from '../../../types'
import type { Place } from '../navigation/navigation'

/** A project has at most one tab for its team's room, and one for the chat that has no message yet. */
export interface ChatTab {
  kind: 'chat' | 'empty-chat' | 'team-chat'
  projectId: string
  /** In a room, the chat that it is showing, if any. */
  threadId: string
  memberSlug?: string
  engine?: WindowChatTabs['threads'][number]['engine']
}

/** Tells tabs apart. The names that the person gives them are stored under it. */
export function tabKey({ kind, projectId, threadId }: ChatTab): string {
  if (kind === 'team-chat') return `project:${projectId}`
  return kind === 'chat' ? `chat:${projectId}:${threadId}` : `empty-chat:${projectId}`
}

/** Other views have launchers instead of tabs. */
export function tabAt({ mainView, projectId, threadId, memberSlug }: Place): ChatTab | undefined {
  if (!projectId) return undefined
  if (mainView === 'chat') return { kind: threadId ? 'chat' : 'empty-chat', projectId, threadId }
  return mainView === 'teamChat' && memberSlug
    ? { kind: 'team-chat', projectId, threadId, memberSlug }
    : undefined
}

export const placeOf = ({ kind, projectId, threadId, memberSlug = '' }: ChatTab): Partial<Place> =>
  kind === 'team-chat'
    ? { mainView: 'teamChat', projectId, threadId, memberSlug }
    : { mainView: 'chat', projectId, threadId }
