/** Reads Claude's stream for a talk. Nothing counts until it has reported that it runs without tools. */
import { StringDecoder } from 'node:string_decoder'
import { type Fields, hasText, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'

export const INCOMPLETE_REPLY = 'Claude could not complete this reply.'
const LONGEST_LINE = 1_048_576

export type ReplyEvent = { type: 'init'; model: string } | { type: 'delta'; text: string }

export function makeStreamParser({ emit, abort }: { emit(event: ReplyEvent): void; abort(): void }) {
  const decoder = new StringDecoder('utf8')
  let rest = ''
  let reply = ''
  let refusal = ''
  let hasBegun = false
  let hasResult = false

  function refuse(sentence: string): void {
    refusal = sentence
    abort()
  }

  function say(text: string): void {
    reply += text
    if (text) emit({ type: 'delta', text })
  }

  function take(line: string): void {
    if (refusal || !line.trim()) return
    const value = jsonOf(line)
    const event = recordOf(value)
    if (value === undefined) refuse('Invalid response from Claude.')
    else if (event.type === 'system' && event.subtype === 'init') begin(event)
    else if (!hasBegun) refuse('Claude did not provide a safe startup.')
    else if (event.type === 'stream_event') say(streamedText(recordOf(event.event)))
    else if (event.type === 'result') end(event)
  }

  function begin(event: Fields): void {
    if (hasBegun || !checkedWorldInit(event)) refuse('Claude started with tools or connections enabled.')
    else emit({ type: 'init', model: textOf(event.model) })
    hasBegun = true
  }

  function end({ is_error, subtype, result }: Fields): void {
    hasResult = true
    if (is_error === true || textOf(subtype).startsWith('error')) refuse(INCOMPLETE_REPLY)
    else if (!reply) say(textOf(result))
  }

  return {
    push(chunk: Buffer): void {
      if (refusal) return
      rest += decoder.write(chunk)
      if (rest.length > LONGEST_LINE) refuse('Claude response was too large.')
      const lines = rest.split('\n')
      rest = lines.pop() ?? ''
      for (const line of lines) take(line)
    },

    finish(): { ok: true; text: string } | { ok: false; error: string } {
      take(rest + decoder.end())
      return !refusal && hasResult && hasText(reply)
        ? { ok: true, text: reply }
        : { ok: false, error: refusal || INCOMPLETE_REPLY }
    },
  }
}

const checkedWorldInit = ({ model, tools, mcp_servers }: Fields) =>
  hasText(model) && [tools, mcp_servers].every(list => Array.isArray(list) && list.length === 0)

function streamedText({ type, delta }: Fields): string {
  const { type: kind, text } = recordOf(delta)
  return type === 'content_block_delta' && kind === 'text_delta' ? textOf(text) : ''
}
