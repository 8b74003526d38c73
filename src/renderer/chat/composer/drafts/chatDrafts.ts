import { createDraftStore } from './draftStore'

/** Drafts of ordinary chats: each window has its own, until it closes. */
export const chatDrafts = createDraftStore(() => sessionStorage)

/** The key ends in ":" as long as the chat doesn't exist. */
export const chatDraftKey = (conversationKey: string): string => `tarquen.chatDraft.v1:${conversationKey}`
