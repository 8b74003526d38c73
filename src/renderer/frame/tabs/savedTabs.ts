/** Tabs as the window layout keeps them from one start to the next. */
import type { WindowChatTabs } from '../../../types'
import type { ChatTab } from './chatTab'

/** Without the tabs of projects that are gone, with one room for each project, and with a position for every tab. */
export function filterRestoredChatTabs(
  saved: WindowChatTabs,
  projectIds: ReadonlySet<string>,
): WindowChatTabs {
  const threads = saved.threads
    .map((tab, at) => ({ ...tab, position: tab.position ?? saved.rooms.length + at }))
    .filter(({ projectId }) => projectIds.has(projectId))
  const rooms = new Map<string, WindowChatTabs['rooms'][number]>()
  for (const [at, { browsingThreadId, ...room }] of saved.rooms.entries()) {
    const { projectId } = room
    if (!projectIds.has(projectId)) continue
    const hasOwnTab = threads.some(tab => tab.projectId === projectId && tab.threadId === browsingThreadId)
    const position = rooms.get(projectId)?.position ?? room.position ?? at
    rooms.set(projectId, { ...room, position, ...(browsingThreadId && !hasOwnTab && { browsingThreadId }) })
  }
  return { rooms: [...rooms.values()], threads }
}

export const tabsFromSaved = ({ rooms, threads }: WindowChatTabs): ChatTab[] =>
  [
    ...rooms.map(({ browsingThreadId = '', ...room }) => ({
      ...room,
      kind: 'team-chat' as const,
      threadId: browsingThreadId,
    })),
    ...threads.map(thread => ({ ...thread, kind: 'chat' as const })),
  ]
    .sort((one, other) => (one.position ?? 0) - (other.position ?? 0))
    .map(({ position: _, ...tab }) => tab)

export function tabsToSave(tabs: readonly ChatTab[]): WindowChatTabs {
  const saved: WindowChatTabs = { rooms: [], threads: [] }
  for (const [position, { kind, ...tab }] of tabs.entries()) {
    const { projectId, threadId, memberSlug = '' } = tab
    if (kind === 'chat') saved.threads.push({ ...tab, position })
    if (kind === 'team-chat')
      saved.rooms.push({ projectId, memberSlug, position, ...(threadId && { browsingThreadId: threadId }) })
  }
  return saved
}
