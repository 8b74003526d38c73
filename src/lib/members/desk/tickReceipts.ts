/** The receipts of a member's runs, as its desk reads them. The application's script and the tool's loop write them differently. */

import { type Fields, firstText, hasText, listOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { isOperateReceipt } from '../../memberRuns/receipt/tickReceipt'

const TIME_FIELDS = ['finished', 'created', 'started', 'requested'].flatMap(event => [
  `${event}_at`,
  `${event}At`,
])
const FILE_STAMP = /(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)-(\d+)Z/

export function memberLatestReceiptForDeskThread(receipt: Fields): Fields {
  const shaped = { ...receipt }
  const runId = firstText(receipt, ['run_id', 'runId']).trim()
  if (runId) {
    // Runs that share a file must not share a row.
    const path = firstText(receipt, ['receipt_path', 'receiptPath']).trim() || runId
    shaped.receipt_path = path.includes(`#${runId}`) ? path : `${path}#${runId}`
  }
  const status = firstText(receipt, ['status', 'state']).toLowerCase()
  if (!isOperateReceipt(receipt) || receipt.ok !== true || !['worked', 'operated'].includes(status))
    return shaped

  const agent = recordOf(receipt.agent)
  shaped.agent = {
    ...agent,
    ok: true,
    started_at: agent.started_at || receipt.started_at || receipt.finished_at || runId || 'cli',
    command: agent.command || runId || 'member operate',
  }
  if (hasText(receipt.summary))
    shaped.reflection = { ...recordOf(receipt.reflection), summary: receipt.summary }
  return shaped
}

/** `value`: a receipt, or its file's name. In milliseconds; 0 when unknown. */
export function memberLoopReceiptTimestamp(value: unknown): number {
  if (typeof value !== 'string') return Date.parse(firstText(recordOf(value), TIME_FIELDS)) || 0
  const [, hour, minute, second, fraction] = FILE_STAMP.exec(value) ?? []
  return (hour && Date.parse(`${hour}:${minute}:${second}.${fraction}Z`)) || 0
}

export type ReceiptCandidate = { ts: number } & (
  | { kind: 'path'; path: string }
  | { kind: 'source'; source: Fields }
)

/** The summary of a loop names the receipts of its ticks; any other record is a receipt itself. */
export function candidateReceiptsFromSource(source: unknown): ReceiptCandidate[] {
  if (!isRecord(source)) return []
  const paths = listOf(source.tick_receipts).filter(hasText)
  return paths.length > 0
    ? paths.map(path => ({ kind: 'path', path, ts: memberLoopReceiptTimestamp(path) }))
    : [{ kind: 'source', source, ts: memberLoopReceiptTimestamp(source) }]
}
