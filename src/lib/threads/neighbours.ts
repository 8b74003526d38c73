/** What the saved chats ask of other areas. `src/assembly/slots.ts` says who answers. */
import type { Thread } from '../../types'

export interface ThreadNeighbours {
  projects: {
    /** The project's folder on this computer; null without one. */
    projectFolder(projectId: string): Promise<string | null>
  }
  members: {
    /** The project's chats are on screen: from now on its members' finished work is noticed. */
    ensureMemberTickWatchesForProject(projectFolder: string): Promise<unknown>
    /** Adds to a member's room what the member finished while nobody looked. True when that changed the chat. */
    backfillMemberDeskThread(projectFolder: string, projectId: string, threadId: string): Promise<boolean>
    /** Writes the room into the member's folder, where its engine reads it. Never fails. */
    mirrorMemberThreadBestEffort(thread: Thread): Promise<unknown>
    /** The chat is being deleted: what that wrote goes, too. Never fails. */
    removeMemberMirror(thread: Thread): Promise<unknown>
    /** The room got another engine: the member goes on working with that one. */
    refreshSavedMemberChoice(projectFolder: string, slug: string): Promise<unknown>
    /** Moves the older messages of a long room out of it, in the background. */
    scheduleMemberThreadCompaction(thread: Thread): void
  }
  /** The chat was deleted: so are the notices about it. */
  notifications: { forgetChat(threadId: string): void }
  /** The files of its turns as they were before. Never fails. */
  checkpoints: { remove(threadId: string): Promise<unknown> }
  /** What Codex did for a chat while nobody watched. Both answer the very same chat when there is no news. */
  codex: {
    refreshSavedChatGoals(thread: Thread): Promise<Thread>
    refreshSavedFleet(thread: Thread): Promise<Thread>
  }
}
