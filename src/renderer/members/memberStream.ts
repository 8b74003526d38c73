/** What this window knows of its members' cards, and says itself in their desks. The main process writes there how runs go. */
import { createStore } from 'zustand/vanilla'
import { memberThreadLabel } from '../../lib/members/deskKey'
import { findMemberDeskThread } from '../../lib/members/memberConversation'
import { memberRunCardId } from '../../lib/members/runChat/messageIds'
import { endedCardFields } from '../../lib/members/workCard/endedCard'
import type { MemberWorkCard, Message } from '../../types'
import type { Chats } from '../chat/model'
import { deskKeyFor } from '../chat/model/deskKey'
import { perWindow } from '../frame/workbench/perWindow'
import { teamPanelOf } from '../teamHub/state/teamPanel'

export interface MemberStreamNeeds {
  chats: Pick<Chats, 'state' | 'ensureThread' | 'editMessages'>
  /** As the team lists the member. */
  nameOf: (projectId: string, slug: string) => string | undefined
}

export type MemberStream = ReturnType<typeof createMemberStream>

export const memberStreamOf = perWindow(workbench =>
  createMemberStream({
    chats: workbench.chats,
    nameOf: (projectId, slug) => teamPanelOf(workbench).findMember(projectId, slug)?.name,
  }),
)

export function createMemberStream({ chats, nameOf }: MemberStreamNeeds) {
  /** Each member's latest card, by `projectId:slug`. */
  const memberCardsByKey = createStore<Record<string, MemberWorkCard>>(() => ({}))

  /** At the end of the desk, in place of the review before. Never rejects. */
  async function tellReview(projectId: string, card: MemberWorkCard): Promise<void> {
    const { slug, outcome } = card
    const deskKey = deskKeyFor(projectId, slug)
    const listed = chats.state.getState().threadsByProject[projectId] ?? []
    const threadId = findMemberDeskThread(listed, slug, deskKey)?.id ?? deskKey
    const title = nameOf(projectId, slug) || memberThreadLabel(slug)
    if (!(await chats.ensureThread(projectId, threadId, { title, context: { teamMember: slug, deskKey } })))
      return

    const message: Message = {
      ...{ id: memberRunCardId(slug), role: 'assistant', origin: 'task', createdAt: Date.now(), parts: [] },
      ...endedCardFields(card, outcome?.label, card.result ?? ''),
    }
    await chats
      .editMessages(projectId, threadId, known => [...known.filter(({ id }) => id !== message.id), message])
      .catch(() => {})
  }

  return {
    memberCardsByKey,
    tellReview,
    showWorkCard: (projectId: string, card: MemberWorkCard): void =>
      memberCardsByKey.setState({ [`${projectId}:${card.slug}`]: card }),
  }
}
