import type { Message } from '../../../types'

/** What was said, without the tools. */
export const messageText = ({ text, parts = [] }: Message): string =>
  text?.trim() ||
  parts
    .flatMap(part => (part.type === 'text' ? part.text : []))
    .join('\n')
    .trim()
