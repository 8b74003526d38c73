import { useMemo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useMemberDrafts } from '../../chat/composer/drafts/memberDrafts'
import { useChatState } from '../../chat/model'
import { useWorkbench } from '../../frame'
import { useChatTabNames } from '../../frame/tabs/tabNames'
import { isSeparateChat, memberChatLists } from './memberChatLists'

export function useMemberChatLists(projectId: string, members: readonly { slug: string; name: string }[]) {
  const tabs = useStore(useWorkbench().tabs.state, state => state.list)
  const written = useMemberDrafts(projectId)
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
    const drafts = written.flatMap(draft => {
      const memberSlug = contextByThread[draft.threadId]?.teamMember ?? draft.memberSlug
      return memberSlug ? { ...draft, memberSlug } : []
    })
    return memberChatLists(projectId, threads, open, drafts, names, members)
  }, [projectId, listed, messagesByThread, contextByThread, tabs, written, names, members])
}
