/** The forms in which the Commander reads and shortens what people and engines write. */
import { collapseSpaces, cutText, oneLine } from '../../base/text/plainText'

/** One line, cut to `limit` characters including the dots. */
export const cut = (text: unknown, limit = 220): string => oneLine(text, limit, '...')

/** Like `cut`, but leaves out a word that was cut. */
export function cutAtWord(text: unknown, limit: number): string {
  const line = collapseSpaces(text)
  return line.length > limit ? `${cutText(line, limit - 3).replace(/ \S*$/, '')}...` : line
}

/** The form of a typed line that command patterns match. */
export const commandForm = (text: string): string =>
  collapseSpaces(text)
    .toLowerCase()
    .replace(/[.!? ]+$/, '')

export const TASK_CODE = /\b(?:TRQ|BCK|CLI)-\d+\b/i

/** A person knows a task by its reference, never by the id of its chat. */
export const withoutRawIds = (text: string): string => text.replace(/\btask_[\w-]+/gi, 'the task')

/** Lines of one markdown paragraph. */
export const HARD_BREAK = '  \n'
