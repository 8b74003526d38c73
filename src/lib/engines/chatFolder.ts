/** Where a turn on this computer works. */
export const UNAPPROVED_FOLDER = 'Working directory is not an approved project folder.'

export interface ChatFolderNeeds {
  isAuthorizedChatCwdAsync: (path: unknown) => Promise<boolean>
  defaultConfigCwdAsync: () => Promise<string>
}

export type ChatFolder = ReturnType<typeof createChatFolder>

/** Answers the folder that a window names, or the one for chats without a project; null when it is not to be used. */
export function createChatFolder({ isAuthorizedChatCwdAsync, defaultConfigCwdAsync }: ChatFolderNeeds) {
  return async (named: string | null | undefined): Promise<string | null> => {
    if (named === undefined || named === null || named === '') return defaultConfigCwdAsync()
    return (await isAuthorizedChatCwdAsync(named)) ? named.trim() : null
  }
}
