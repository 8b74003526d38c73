import { recordOf, textOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import { compactPlainText } from '../../../base/text/plainText'
import { plainLine } from '../chatMarkdown'

export interface InboxRecord {
  at?: string
  from?: string
  text: string
}

/** A line is a JSON object with a text, a JSON string, or plain words. Null for one that says nothing. */
export function parseInboxLine(line: string): InboxRecord | null {
  if (isBrokenJson(line)) return null
  const json = jsonOf(line)
  const value = json === undefined ? line : json
  const fields = typeof value === 'string' ? { text: value } : recordOf(value)
  const text = plainLine(textOf(fields.text))
  const time = Date.parse(textOf(fields.at))
  const from = compactPlainText(textOf(fields.from), 160)
  return text
    ? { ...(!Number.isNaN(time) && { at: new Date(time).toISOString() }), ...(from && { from }), text }
    : null
}

export const isBrokenJson = (line: string): boolean => /^\s*[{["]/.test(line) && jsonOf(line) === undefined
