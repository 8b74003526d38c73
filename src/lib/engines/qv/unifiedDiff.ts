import { sharedEnds } from '../../base/lists'

const LONGEST_PATCH = 140

export interface FileDiff {
  file: string
  added: number
  removed: number
  patch: string
}

/**
 * One hunk from the first changed line to the last; null for equal texts. `qv` writes the same bytes for the same
 * change, which is why this is no library's diff.
 */
export function buildUnifiedDiff(file: string, before: string, after: string, context = 3): FileDiff | null {
  const [old, fresh] = [linesOf(before), linesOf(after)]
  const { start: prefix, end: suffix } = sharedEnds(old, fresh)
  if (prefix === old.length && prefix === fresh.length) return null

  const start = Math.max(0, prefix - context)
  const endOf = ({ length }: string[]) => Math.min(length, length - suffix + context)
  const removed = old.slice(prefix, old.length - suffix)
  const added = fresh.slice(prefix, fresh.length - suffix)
  const lines = [
    `--- a/${file}`,
    `+++ b/${file}`,
    `@@ -${start + 1},${endOf(old) - start} +${start + 1},${endOf(fresh) - start} @@`,
    ...old.slice(start, prefix).map(line => ` ${line}`),
    ...removed.map(line => `-${line}`),
    ...added.map(line => `+${line}`),
    ...old.slice(old.length - suffix, endOf(old)).map(line => ` ${line}`),
  ]
  const more = lines.length - LONGEST_PATCH
  const shown = more > 0 ? [...lines.slice(0, LONGEST_PATCH), `... (${more} more diff lines)`] : lines
  return { file, added: added.length, removed: removed.length, patch: shown.join('\n') }
}

const linesOf = (text: string): string[] => (text ? text.split(/\r?\n/) : [])
