import type { Message } from '../../../types'

/** What was said, without the tools, for engines and for the project's files. Those get nothing that stays on this computer. */
export const messageText = ({ text, parts = [], staysOnDevice }: Message): string =>
  staysOnDevice
    ? ''
    : text?.trim() ||
      parts
        .flatMap(part => (part.type === 'text' ? part.text : []))
        .join('\n')
        .trim()
