import { useMemo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useMemberIdeaDrafts } from '../../chat/composer/drafts/ideaDrafts'
import { useChatState } from '../../chat/model'
import { useWorkbench } from '../../frame'
import { useChatTabNames } from '../../frame/tabs/tabNames'
import { isSeparateChat, memberChatLists } from './memberChatLists'

export function useMemberChatLists(projectId: string, members: readonly { slug: string; name: string }[]) {
  const tabs = useStore(useWorkbench().tabs.state, state => state.list)
  const drafts = useMemberIdeaDrafts('project', projectId)
  const names = useChatTabNames()
  const [listed, messagesByThread, contextByThread] = useChatState(
    useShallow(
      state => [state.threadsByProject[projectId], state.messagesByThread, state.contextByThread] as const,
    ),
  )
  return useMemo(() => {
    // The window knows better than the list what a chat holds by now.
    const threads = (listed ?? []).filter(isSeparateChat).map(thread => ({
      ...thread,
      messageCount: messagesByThread[thread.id]?.length ?? thread.messageCount,
      nuvroContext: contextByThread[thread.id] ?? thread.nuvroContext,
    }))
    const open = tabs.flatMap(({ projectId, threadId }) => {
      const memberSlug = contextByThread[threadId]?.teamMember
      return memberSlug ? { projectId, threadId, memberSlug } : []
    })
    return memberChatLists(projectId, threads, open, drafts, names, members)
  }, [projectId, listed, messagesByThread, contextByThread, tabs, drafts, names, members])
}
