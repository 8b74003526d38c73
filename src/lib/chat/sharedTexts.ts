/** Texts that the main process and the windows must agree on to the letter. */

/** Ends the reply of a turn that the person stopped. */
export const STOPPED_BY_USER = '[stopped by user]'

export const OPEN_ELSEWHERE =
  'This chat is open in another Nuvro window. Continue there or start a new chat here.'

export const CHANGED_ELSEWHERE =
  'This chat changed in another window. Reopen it to load the latest messages before editing.'

/** Refuses to save only a chat's end: the messages before it differ between the disk and the window. */
export const OTHER_START = 'The saved chat begins in another way. Send all of it.'

/** The turn was to go on in a session that the engine no longer has. */
export const SESSION_LOST = 'The engine no longer has the session of this chat.'

export const CHAT_DELETED = 'This chat has been deleted.'
