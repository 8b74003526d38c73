import { chatDrafts } from './chatDrafts'

/**
 * Whatever else a person has begun, such as an edit of a file: a text of any form, as safe as their unsent words. The
 * window's storage would lose the last 10 to 20 seconds in a crash.
 */
export const keptTexts = {
  read: (key: string): string => chatDrafts.read(key).text,
  write: (key: string, text: string): void => chatDrafts.write(key, { text, attachments: [] }),
  remove: (key: string): void => keptTexts.write(key, ''),
}
