/** With these words an engine says that the item on top of its member's inbox is done. */
export const INBOX_DONE = 'Inbox: done'

export const saysInboxDone = (output: string): boolean => /^[\s*_`>-]*inbox: *done\b/im.test(output)
