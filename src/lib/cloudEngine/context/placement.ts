/** Where a block of context goes in the message that the model reads. */

const SEPARATOR = '\n---\n'

/** After the person's words. */
export const appendNuvro2ContextBlock = (message: string, block: string): string =>
  [message, block.trim()].filter(Boolean).join('\n\n')

/**
 * Right before the person's words, unless the model reads the block's heading anyway. `isCut` tells of a message of
 * which the model gets only what follows the last separator.
 */
export function placeBeforeOwnWords(
  message: string,
  block: string,
  heading: string,
  isCut: (message: string) => boolean = () => false,
): string {
  if (!block.trim()) return message
  const text = message.replaceAll('\r\n', '\n')
  const separator = text.lastIndexOf(SEPARATOR)
  const ownWordsAt = separator < 0 ? 0 : separator + SEPARATOR.length
  const ownWords = text.slice(ownWordsAt)
  if ((isCut(text) ? ownWords : text).includes(heading)) return text
  const tail = `${block.trim()}\n\n${ownWords}`
  return separator < 0 ? tail.trim() : text.slice(0, ownWordsAt) + tail
}
