/** What a receipt shows of the work. Engines don't agree on how they name diffs and tool events. */
import type { NuvroTurnReceipt } from '../../../../types'
import { type Fields, hasText, listOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { clipPacketLine } from '../shared/text'

export interface ReceiptEvidence {
  /** The first lines of the diffs, and how many had any. */
  diff: { count: number; lines: string[] }
  files: string[]
  output: string
  validators: string[]
  failures: string[]
  toolLine: string
}

const NO_EVIDENCE: ReceiptEvidence = {
  diff: { count: 0, lines: [] },
  files: [],
  output: '',
  validators: [],
  failures: [],
  toolLine: '',
}

export function receiptEvidence(receipt?: NuvroTurnReceipt | null): ReceiptEvidence {
  if (!receipt) return NO_EVIDENCE
  return {
    diff: filmRoomStructuredDiff(receipt),
    files: listOf(receipt.files_changed),
    output: textOf(receipt.final),
    validators: Object.keys(recordOf(receipt.verifier)),
    failures: listOf(receipt.score_details?.failures),
    toolLine: filmRoomToolEventLine(listOf(receipt.tool_events)),
  }
}

/** The first lines that aren't blank. */
export const clipDiffLines = (text: string, max = 8): string[] =>
  text
    .trim()
    .split('\n')
    .map(line => line.trimEnd())
    .filter(Boolean)
    .slice(0, max)

export const shortReceiptPath = (path: string): string => lastSegments(path, 3)

const shortFilePath = (path: string) => lastSegments(path, 2)

const lastSegments = (path: string, count: number) =>
  path.split('/').filter(Boolean).slice(-count).join('/') || path

const firstString = (record: Fields, keys: string[]) =>
  trimmedTextOf(keys.map(key => record[key]).find(hasText))

function filmRoomStructuredDiff({ diffs, patches, patch, diff }: NuvroTurnReceipt): ReceiptEvidence['diff'] {
  const entries = [...listOf(diffs), ...listOf(patches), patch, diff]
    .map(diffEntryLines)
    .filter(lines => lines.length)
  return { count: entries.length, lines: entries.flat().slice(0, 12) }
}

function diffEntryLines(entry: unknown): string[] {
  if (typeof entry === 'string') return clipDiffLines(entry)
  const record = recordOf(entry)
  const file = firstString(record, ['path', 'file', 'file_path', 'filePath', 'name'])
  const patch = firstString(record, ['patch', 'diff', 'hunk', 'content'])
  const body = patch ? clipDiffLines(patch, 6) : listOf(record.hunks).flatMap(hunkLines)
  if (file) return [`File: ${shortFilePath(file)}`, ...body]
  return body.length ? ['Patch:', ...body] : []
}

const hunkLines = (hunk: unknown) =>
  clipDiffLines(textOf(hunk) || firstString(recordOf(hunk), ['patch', 'diff', 'content', 'header']), 4)

function filmRoomToolEventLine(events: unknown[]): string {
  if (!events.length) return ''
  const labels = events.slice(0, 5).map(recordOf).map(filmRoomToolEventLabel).filter(Boolean)
  if (!labels.length) return `Tools: ${events.length} events captured`
  const unnamed = events.length - labels.length
  return `Tools: ${labels.join(' -> ')}${unnamed ? ` +${unnamed}` : ''}`
}

function filmRoomToolEventLabel(event: Fields): string {
  const kind = firstString(event, ['kind', 'type', 'item_type', 'tool', 'tool_name', 'toolName', 'name'])
  const path = firstString(event, ['path', 'file_path', 'filePath'])
  if (path) return `${kind || 'edit'} ${shortFilePath(path)}`
  const command = firstString(event, ['command', 'cmd'])
  return command ? `${kind || 'cmd'} ${clipPacketLine(command, 52)}` : clipPacketLine(kind, 52)
}
