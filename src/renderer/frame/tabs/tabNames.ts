/** The names that the person has given to tabs. All windows share them. */
import { useMemo, useSyncExternalStore } from 'react'
import type { ThreadSummary, WindowChatTabs } from '../../../types'
import { useChatState } from '../../chat/model'
import { windowStorage } from '../../windowStorage'
import { tabKey } from './chatTab'

const PREFIX = 'tarquen.chatTabName.'

const listeners = new Set<() => void>()
let names: Readonly<Record<string, string>> | undefined

/** By tab key. */
export const useChatTabNames = () => useSyncExternalStore(subscribe, allNames)

/** Nothing for a chat whose tab has no name of its own. */
export const givenNameOf = (projectId: string, threadId: string): string | undefined =>
  allNames()[chatKey(projectId, threadId)]

/** The name of its tab, as the person knows it. Empty for a chat that has no message yet. */
export function useChatTitle(projectId: string, threadId: string): string {
  const title = useChatState(
    ({ threadsByProject }) => threadsByProject[projectId]?.find(({ id }) => id === threadId)?.title ?? '',
  )
  return useChatTabNames()[chatKey(projectId, threadId)] || title
}

/** By project, the listed chats as the person knows them: by the names of their tabs. */
export function useNamedChats(): Record<string, ThreadSummary[]> {
  const threadsByProject = useChatState(state => state.threadsByProject)
  const names = useChatTabNames()
  return useMemo(() => {
    const named = (chat: ThreadSummary) => {
      const title = names[chatKey(chat.projectId, chat.id)]
      return title ? { ...chat, title } : chat
    }
    return Object.fromEntries(Object.entries(threadsByProject).map(([id, chats]) => [id, chats.map(named)]))
  }, [threadsByProject, names])
}

/** A blank name gives the tab its own again. Throws when the name can't be stored. */
export function renameTab(key: string, typed: string): void {
  const name = typed.trim()
  if (name) localStorage.setItem(PREFIX + key, name)
  else localStorage.removeItem(PREFIX + key)
  reload()
}

/** For a chat that is deleted. */
export function forgetGivenName(projectId: string, threadId: string): void {
  windowStorage.remove(PREFIX + chatKey(projectId, threadId))
  reload()
}

/** For a conversation that goes on, or is kept, under another id. */
export function moveGivenName(projectId: string, threadId: string, newId: string): void {
  const name = givenNameOf(projectId, threadId)
  if (!name) return
  windowStorage.write(PREFIX + chatKey(projectId, newId), name)
  forgetGivenName(projectId, threadId)
}

/** Rooms that were saved without a position come from the time when each member's room had a name of its own. */
export function migrateRoomNames(rooms: WindowChatTabs['rooms']): void {
  for (const { projectId, memberSlug, position } of rooms) {
    const key = `${PREFIX}project:${projectId}`
    const earlier = windowStorage.read(`${PREFIX}team-chat:${projectId}:${memberSlug}`)
    if (position !== undefined || !earlier || windowStorage.read(key)) continue
    windowStorage.write(key, earlier)
    reload()
  }
}

const allNames = () => (names ??= readNames())
const chatKey = (projectId: string, threadId: string) => tabKey({ kind: 'chat', projectId, threadId })

function readNames(): Record<string, string> {
  try {
    const keys = Object.keys(localStorage).filter(key => key.startsWith(PREFIX))
    return Object.fromEntries(keys.map(key => [key.slice(PREFIX.length), localStorage.getItem(key) ?? '']))
  } catch {
    return {}
  }
}

function reload(): void {
  names = undefined
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void): () => void {
  const follow = ({ key }: StorageEvent) => {
    if (!key || key.startsWith(PREFIX)) reload()
  }
  listeners.add(listener)
  window.addEventListener('storage', follow)
  return () => {
    listeners.delete(listener)
    window.removeEventListener('storage', follow)
  }
}
