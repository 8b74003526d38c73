/** Where a turn on this computer works. */
import { succeeds } from '../base/async/outcomes'
import type { Page } from '../security/pages'

export const UNAPPROVED_FOLDER = 'Working directory is not an approved project folder.'

export interface ChatFolderNeeds {
  isAuthorizedChatCwdAsync: (path: unknown) => Promise<boolean>
  defaultConfigCwdAsync: () => Promise<string>
  /** Comes before any program is started in the folder. */
  enter?: (folder: string, page?: Page) => Promise<unknown>
}

export type ChatFolder = ReturnType<typeof createChatFolder>

/** Answers the folder that a window names, or the one for chats without a project; null when it is not to be used. */
export function createChatFolder(needs: ChatFolderNeeds) {
  return async (named: string | null | undefined, page?: Page): Promise<string | null> => {
    if (named && !(await needs.isAuthorizedChatCwdAsync(named))) return null
    const folder = named ? named.trim() : await needs.defaultConfigCwdAsync()
    // Where it can't be told what the folder would run, no program is started in it.
    return !needs.enter || (await succeeds(needs.enter(folder, page))) ? folder : null
  }
}
