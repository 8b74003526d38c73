/** The end of a reply: the engine's result meets what was streamed, and its offers become chips. */
import type { Message, ServerTurnOption } from '../../../../types'
import { liftOptionsLine, mayHoldOptions } from './optionsLine'
import { mergeStreamWithResult } from './reconcile'
import { growTo } from './streamText'
import { normalizeToolParts } from './toolParts'

export function applyFinalResult(message: Message, result: string): Message {
  if (!result.trim()) return normalizeToolParts(message)
  const [streamed, final] = [liftOptionsLine(message.text ?? ''), liftOptionsLine(result)]
  const text = mergeStreamWithResult(streamed.text, final.text)

  const { labels } = final.labels.length > 0 ? final : streamed
  const addsOptions = labels.length > 0 && !message.serverOptions?.length
  if (!addsOptions && message.text?.trim() === text) return message
  return { ...growTo(message, text), ...(addsOptions && { serverOptions: labels.map(optionOf) }) }
}

/** What the engine offered by itself wins over a line in its text. */
export const liftClosingOptions = (message: Message): Message =>
  mayHoldOptions(message.text ?? '') ? applyFinalResult(message, message.text ?? '') : message

/** A sentence of the application, below what the engine has said. */
export function addClosingLine(message: Message, line: string): Message {
  const text = message.text?.trimEnd() ?? ''
  return text.includes(line) ? message : growTo(message, text ? `${text}\n\n${line}` : line)
}

const optionOf = (label: string, index: number): ServerTurnOption => ({
  id: `option-${index + 1}`,
  label,
  message: label,
  kind: 'talk',
})
