/** Under what a chat's draft is kept. */
export const draftKeyOf = (projectId: string, threadId: string): string => `${projectId}:${threadId}`

export function chatOfDraft(key: string): { projectId: string; threadId: string } {
  const index = key.indexOf(':')
  return { projectId: key.slice(0, index), threadId: key.slice(index + 1) }
}

const WINDOWS_OWN = 'window/'

/** For what belongs to a window and to no chat. `owner` is the identity with which that window comes back. */
export const windowsOwnKey = (owner: string, key: string): string => `${WINDOWS_OWN}${owner}/${key}`

/** Empty for what belongs to a chat. */
export const ownerOf = (key: string): string =>
  isWindowsOwn(key) ? key.slice(WINDOWS_OWN.length, key.indexOf('/', WINDOWS_OWN.length)) : ''

export const isWindowsOwn = (key: string): boolean => key.startsWith(WINDOWS_OWN)
