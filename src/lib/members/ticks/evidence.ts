/** What in a receipt proves that work was done, and how the same receipt is known again. Counters prove nothing. */
import { type Fields, firstText, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { endingOf } from '../../memberRuns/receipt/tickEnding'
import { isOperateReceipt } from '../../memberRuns/receipt/tickReceipt'

export interface WorkEvidence {
  kind: 'worker' | 'mission' | 'task'
  /** The launch, the result or the engine's run. */
  value: Fields
}

const BRANCHES = ['action', 'executionResult', 'execution_result', 'result', 'tick']
const PRODUCTS = [
  ...['receipt_path', 'receiptPath', 'missionId', 'mission_id', 'taskId', 'task_id'],
  ...['parsed', 'result', 'summary', 'output', 'stdout'],
]

export const ASK_FIELDS = ['ask', 'human_ask', 'humanAsk']

export function memberTickWorkEvidence(receipt: unknown): WorkEvidence | null {
  if (!isRecord(receipt)) return null
  for (const branch of [receipt, ...BRANCHES.map(name => recordOf(receipt[name]))]) {
    const launch = recordOf(branch.workerLaunch || branch.worker_launch)
    if (textOf(launch.mode).toLowerCase() === 'launched') return { kind: 'worker', value: launch }
    for (const kind of ['mission', 'task'] as const) {
      const result = recordOf(branch[`${kind}Result`] || branch[`${kind}_result`])
      if (looksProduced(result)) return { kind, value: result }
    }
  }
  const agent = recordOf(receipt.agent)
  return isOperateReceipt(receipt) && agent.started_at && agent.command
    ? { kind: 'worker', value: agent }
    : null
}

/** The same after a restart too. Empty for a receipt with neither an identity nor evidence. */
export function memberTickReceiptFingerprint(found: unknown): string {
  const receipt = recordOf(found)
  const finishTimes = [receipt, recordOf(receipt.agent)].flatMap(run => [run.finished_at, run.finishedAt])
  const identity = [
    receipt.receipt_path,
    receipt.receiptPath,
    recordOf(receipt.tuskel_event).id,
    ...finishTimes,
  ]
    .map(part => (typeof part === 'number' ? String(part) : trimmedTextOf(part)))
    .filter(Boolean)
  if (identity.length > 0) return identity.join('|')
  const evidence = memberTickWorkEvidence(receipt)
  if (!evidence) return ''
  return JSON.stringify({
    schema: receipt.schema || null,
    status: receipt.status || receipt.state || null,
    evidence,
    ask: firstText(receipt, ASK_FIELDS) || null,
  })
}

const looksProduced = (result: Fields) =>
  !endingOf(result).held && (typeof result.ok === 'boolean' || PRODUCTS.some(name => result[name]))
