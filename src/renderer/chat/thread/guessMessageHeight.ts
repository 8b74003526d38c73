import type { Message } from '../../../types'

/** In a comfortable column: letters in a line; pixels of a line, of a message's frame and of a card. */
const LINE_LENGTH = 80
const LINE_HEIGHT = 24
const AROUND = 72
const CARD_HEIGHT = 32

/** How much space a message will take, roughly. It keeps the scroll bar honest before anybody has been there. */
export function guessMessageHeight({ text = '', toolCalls = [], attachments = [] }: Message): number {
  const lines = Math.ceil(text.length / LINE_LENGTH)
  return (
    AROUND + lines * LINE_HEIGHT + (toolCalls.length > 0 ? CARD_HEIGHT : 0) + attachments.length * CARD_HEIGHT
  )
}
