/**
 * Drafts in the chats of members. Such a chat isn't saved before its first message, so its draft is all there is of it:
 * the lists of chats show it, in every window and after a restart.
 */
import { useMemo, useSyncExternalStore } from 'react'
import { chatOfDraft, draftKeyOf } from '../../../../lib/threads/drafts/draftKey'
import { keptTexts } from '../../../keptTexts'
import type { Chats } from '../../model'
import { chatDrafts } from './chatDrafts'
import { EVERY } from './draftStore'

export interface MemberDraft {
  /** Empty where the chat itself has it. */
  memberSlug: string
  threadId: string
  updatedAt: number
}

export function useMemberDrafts(projectId: string): readonly MemberDraft[] {
  // As a text, it changes only when the list does.
  const listed = useSyncExternalStore(subscribe, () => JSON.stringify(memberDrafts(projectId)))
  return useMemo(() => JSON.parse(listed), [listed])
}

const subscribe = (listen: () => void) => chatDrafts.subscribe(EVERY, listen)

const memberDrafts = (projectId: string): MemberDraft[] =>
  chatDrafts
    .entries()
    .filter(([key]) => key.startsWith(draftKeyOf(projectId, 't_member_')))
    .map(([key, { teamMember = '', writtenAt = 0 }]) => ({
      memberSlug: teamMember,
      threadId: chatOfDraft(key).threadId,
      updatedAt: writtenAt,
    }))

/** The member is gone for good. Nothing else would ever delete a chat that was never saved. */
export function deleteMemberDrafts(chats: Pick<Chats, 'state' | 'forget'>, projectId: string, slug: string) {
  for (const { threadId, memberSlug } of memberDrafts(projectId)) {
    const { contextByThread } = chats.state.getState()
    if ((contextByThread[threadId]?.teamMember ?? memberSlug) !== slug) continue
    keptTexts.remove(draftKeyOf(projectId, threadId))
    chats.forget(projectId, threadId)
  }
}
