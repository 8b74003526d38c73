/** Lets an engine go on with a turn that didn't finish: its own, or another engine's. */
import { firstText, recordOf, textOf } from '../../../lib/base/json/fields'
import type { NuvroTurnReceipt } from '../../../types'
import { labelled, lines } from './promptText'

export function buildReceiptRecoveryPrompt(
  mode: 'resume' | 'handoff',
  request: string,
  receipt?: NuvroTurnReceipt,
  lastText = '',
): string {
  return lines(
    mode === 'resume'
      ? 'Resume this interrupted or failed Nuvro turn from the receipt below.'
      : 'Pick up this Nuvro turn from another engine using the receipt below.',
    'Do not restart from scratch unless the receipt shows no useful progress.',
    'Use the current workspace state as truth, inspect before editing, avoid generated folders, and finish with changed files, verifier and risk.',
    'Original user request:',
    request.trim(),
    'Nuvro receipt:',
    receipt ? summaryOf(receipt) : 'No receipt was attached.',
    labelled('\nLast assistant text:\n', lastText.trim().slice(0, 1600)),
  )
}

function summaryOf(receipt: NuvroTurnReceipt): string {
  const { status, success, files_changed: files = [], tool_events: tools = [] } = receipt
  return lines(
    `status: ${status || (success ? 'ok' : 'unknown')}`,
    success === false && 'success: false',
    labelled('model: ', receipt.model),
    labelled('workspace: ', receipt.workspace),
    labelled('error: ', receipt.error),
    labelled('final: ', receipt.final?.slice(0, 1200)),
    labelled('files_changed:\n', lines(...files.map(file => `- ${file}`))),
    labelled('tool_trace:\n', lines(...tools.slice(0, 10).map((event, at) => `${at + 1}. ${stepOf(event)}`))),
    labelled('receipt_path: ', receipt.path),
  )
}

function stepOf(event: unknown): string {
  const { tool, args, result } = recordOf(event)
  const type = textOf(recordOf(args).type) || textOf(tool) || 'tool'
  const target = firstText(recordOf(args), ['path', 'command', 'query'])
  const outcome = firstText(recordOf(result), ['status', 'outcome'])
  return type + labelled(': ', target) + (outcome && ` (${outcome})`)
}
