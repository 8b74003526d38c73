import type { ComponentType } from 'react'
import type { NuvroContext } from '../../../types'
import { useChatState } from '../../chat/model'
import { lazyView } from '../../ui'

/** A chat that belongs to a teammate or to a feature. */
export interface OwnedChat extends Pick<NuvroContext, 'teamMember' | 'feature'> {
  projectId: string
  threadId: string
}

/** A piece around such chats. Any other chat neither draws it nor waits for its code. */
export function forOwnedChats(load: () => Promise<ComponentType<OwnedChat>>) {
  const Piece = lazyView(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each piece, when the page starts
  return function OfOwnedChat(chat: Pick<OwnedChat, 'projectId' | 'threadId'>) {
    const teamMember = useChatState(state => state.contextByThread[chat.threadId]?.teamMember)
    const feature = useChatState(state => state.contextByThread[chat.threadId]?.feature)
    return teamMember || feature ? <Piece {...chat} teamMember={teamMember} feature={feature} /> : null
  }
}
