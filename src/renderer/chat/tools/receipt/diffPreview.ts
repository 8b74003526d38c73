/** The first lines of what a turn has changed in a file. */
import { firstText, recordOf } from '../../../../lib/base/json/fields'
import type { NuvroTurnReceipt } from '../../../../types'
import { short } from '../labels/cutText'

export interface DiffPreview {
  file?: string
  lines: string[]
}

const MOST_LINES = 12
const MOST_LINES_OF_HUNK = 5

export function diffPreviews({ diffs, patches, patch, diff }: NuvroTurnReceipt): DiffPreview[] {
  const entries = [...(diffs ?? []), ...(patches ?? []), patch, diff]
  return entries.flatMap(entry => diffPreviewFromEntry(entry) ?? [])
}

export function diffPreviewFromEntry(entry: unknown): DiffPreview | null {
  if (typeof entry === 'string') {
    const lines = diffLines(entry)
    return lines.length > 0 ? { lines } : null
  }
  const record = recordOf(entry)
  const file = firstText(record, ['path', 'file', 'file_path', 'filePath', 'name'])
  const patch = firstText(record, ['patch', 'diff', 'hunk', 'content'])
  const hunks = Array.isArray(record.hunks) ? record.hunks : []
  const lines = patch
    ? diffLines(patch)
    : hunks.flatMap(hunk => diffLines(textOfHunk(hunk), MOST_LINES_OF_HUNK)).slice(0, MOST_LINES)
  if (!file && lines.length === 0) return null
  return { ...(file && { file: short(file) }), lines }
}

const textOfHunk = (hunk: unknown): string =>
  typeof hunk === 'string' ? hunk : firstText(recordOf(hunk), ['patch', 'diff', 'content', 'header'])

/** Without the lines that only say which files and places follow. */
const diffLines = (text: string, most = MOST_LINES): string[] =>
  text
    .split(/\r?\n/)
    .filter(line => line.trim() && !/^(?:diff --git |index |--- |\+\+\+ |@@ )/.test(line))
    .slice(0, most)
