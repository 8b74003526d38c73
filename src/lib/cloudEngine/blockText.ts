/** The answer of a one-shot turn: one step of the model, no tools, a text. */
import { recordOf, textOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'

/** Null when there is none to keep. Text of a stream that merely ended is only the beginning of an answer. */
export function extractBlockText(
  receipt: unknown,
  streamed: string,
  { completed = true } = {},
): string | null {
  if (isConnectorRoutedReceipt(receipt)) return null
  return (textOf(recordOf(receipt).final) || (completed ? streamed : '')).trim() || null
}

/** The backend took the prompt for a request to a connected service, and answered with a call for approval. */
export function isConnectorRoutedReceipt(receipt: unknown): boolean {
  const { approval_request, success, task_id, tool_runtime } = recordOf(receipt)
  return (
    isRecord(approval_request) ||
    (success === false && /approval|blocked/i.test(textOf(task_id))) ||
    /approval_required|blocked/i.test(textOf(recordOf(tool_runtime).connector_action_execution))
  )
}
