/** How a receipt is judged: whether its turn failed and why, and the badge that it shows. Any field may be anything. */
import type { NuvroTurnReceipt } from '../../../types'
import { type Fields, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { pluralize } from '../../base/text/pluralize'

export interface ReceiptFailure {
  status: string
  success: false
  error: string
}

interface Evidence {
  receipt: Fields
  hasFailed: boolean
  failures: string[]
  /** The reply, the errors and the failures. */
  said: string
}

interface FailureClass {
  status: string
  holds: (evidence: Evidence) => boolean
  /** For the person, where the turn has no error of its own. */
  line: string
  /** The line stands even then. */
  insists?: true
}

export const EMPTY_REPLY: ReceiptFailure = { status: 'empty_reply', success: false, error: 'empty_reply' }

const CANNOT_ACT =
  /\b(?:cannot|can['’]t)\s+(?:(?:actually|currently)\s+)?(?:send|run|execute|perform|complete|push|commit|open|edit|change|modify|write)\b[\s\S]{0,160}\b(?:from here|from this chat|in this chat-only environment|for you)\b/i
const ASKS_TO_ACT = /\b(?:you can|please|try to)\s+(?:send|run|execute|push|commit|open)\b/i
const NO_ACCESS =
  /(?:do not|don't|cannot|can't)\s+(?:currently\s+)?(?:have\s+)?access to (?:the\s+)?(?:filesystem|file system|shell|workspace|your system|local environment)/i

/** The first that holds decides. */
const FAILURE_CLASSES: readonly FailureClass[] = [
  {
    status: 'action_not_completed',
    holds: ({ said }) => CANNOT_ACT.test(said) || ASKS_TO_ACT.test(said),
    line: 'Nuvro answered without completing the requested action. Use a local engine or retry with the right tool lane.',
  },
  {
    status: 'budget_exhausted',
    holds: ({ said }) => /\b(?:tool budget|max turns) reached\b/i.test(said),
    line: 'Nuvro hit its tool/turn budget before finishing. Use Resume, Local Claude, or Local Codex.',
  },
  {
    status: 'tool_retry_missing',
    holds: ({ failures }) => failures.includes('missing_tool_retry_used'),
    line: 'Nuvro did not use the required Local Codex/tool-runtime session retry. Retry with Local Codex or switch to the local tool-runtime session.',
  },
  {
    status: 'tool_runtime_missing',
    holds: ({ hasFailed, receipt }) => hasFailed && receipt.source === 'backend_tools' && !receipt.error,
    line: 'The backend tools lane did not return a tool-runtime token or recovery detail. Retry with Local Codex or refresh the tool-runtime session.',
    insists: true,
  },
  {
    status: 'empty_backend_error',
    holds: ({ hasFailed, said }) => hasFailed && !said.trim(),
    line: 'Nuvro 2 did not return a recovery detail. Retry the turn, refresh the session, or switch to the local tool-runtime lane.',
    insists: true,
  },
  {
    status: 'efficiency_failed',
    holds: ({ failures }) => failures.some(failure => failure.startsWith('tool_events>')),
    line: 'Nuvro used more tool calls than this task should need. Use Resume or retry with the same engine.',
  },
  {
    status: 'tool_access_regression',
    holds: ({ said }) => NO_ACCESS.test(said),
    line: 'Nuvro claimed it lacked local tools even though this engine is running with the tool runtime.',
  },
]

/** Null for a receipt without a sign of failure. `meta` is what the lane knows beside it. */
export function classifyReceiptFailure(
  given: unknown,
  meta: Pick<NuvroTurnReceipt, 'status' | 'error' | 'final'> = {},
): ReceiptFailure | null {
  if (meta.status === EMPTY_REPLY.status || meta.error === EMPTY_REPLY.error) return EMPTY_REPLY
  const receipt = recordOf(given)
  const failures = failuresOf(receipt)
  const said = [receipt.final, receipt.error, meta.final, meta.error, ...failures].filter(Boolean).join('\n')
  const hasFailed = receipt.success === false || receipt.status === 'error'
  const found = FAILURE_CLASSES.find(({ holds }) => holds({ receipt, hasFailed, failures, said }))
  if (!found) return null
  const ownError = found.insists ? '' : meta.error || textOf(receipt.error)
  return { status: found.status, success: false, error: ownError || found.line }
}

export function receiptExpectation(given: unknown): NonNullable<NuvroTurnReceipt['expectation']> {
  const receipt = recordOf(given)
  const status = trimmedTextOf(receipt.status).toLowerCase()
  const failures = failuresOf(receipt)
  // A turn that ended with the application hasn't failed.
  const hasQuit = status === 'app_quit' || recordOf(receipt.aborted).status === 'app_quit'
  const badEnd = hasQuit ? '' : (status !== 'ok' && status) || (receipt.aborted ? 'aborted' : '')
  if (receipt.success === false || badEnd || failures.length > 0) {
    const detail = failures.slice(0, 2).join(', ') || badEnd || textOf(receipt.error)
    return { level: 'fail', label: 'Needs recovery', detail }
  }
  const count = listOf(receipt.tool_events).length
  const tools = pluralize(count, 'tool')
  const score = numberOf(receipt.score) ?? 0
  if (score >= 100) return { level: 'ok', label: 'Validated', detail: `${tools} · score ${score}` }
  if (score >= 75) return { level: 'warn', label: 'Watch', detail: `${tools} · score ${score}` }
  return { level: 'ok', label: 'Response received', detail: count > 0 ? tools : '' }
}

const failuresOf = (receipt: Fields): string[] => listOf(recordOf(receipt.score_details).failures).map(String)
