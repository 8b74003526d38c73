/** The feedback queue that the project's documents expect, and the one that the command-line tool reports. */
import { join } from 'node:path'
import { readText } from '../../../projects/ownFiles'
import { DOCUMENTS } from '../../batch'

export type ExpectedReviewState = ReturnType<typeof parseExpectedReviewState>

const USUAL_TOTAL = 20

/** Rejects if a document is missing, as there would be nothing to compare with. */
export async function readExpectedReviewState(root: string): Promise<ExpectedReviewState> {
  const read = (path: string) => readText(join(root, path))
  return parseExpectedReviewState(await read(DOCUMENTS.inboxItem), await read(DOCUMENTS.decisionTrace))
}

export function parseFeedbackOutput(output: string) {
  const canonicalOpenIds = captures(output, /\[OPEN\]\s+id:([\da-f]+)/g)
  const resolvedIds = captures(output, /\[RESOLVED\]\s+id:([\da-f]+)/g)
  return {
    total: Number(/Feedback Queue \((\d+) items\)/.exec(output)?.[1] ?? 0),
    open: canonicalOpenIds.length,
    canonicalOpenIds,
    resolved: resolvedIds.length,
    resolvedIds,
  }
}

function parseExpectedReviewState(reviewItem: string, trace: string) {
  const line = /^expected_open_feedback_ids:\s*(.*)/m.exec(trace)?.[1]
  const hasLine = line !== undefined
  const ids = [...new Set(hasLine ? captures(line, /([\da-f]{8})/g) : captures(trace, /`([\da-f]{8})`/g))]
  return {
    expectedTotal: Number(/Feedback Queue \((\d+) items\)/i.exec(reviewItem)?.[1]) || USUAL_TOTAL,
    expectedOpen: ids.length || null,
    expectedCanonicalIds: ids,
    source: hasLine
      ? 'feedback-decision-trace:expected_open_feedback_ids'
      : 'feedback-decision-trace:all-backtick-ids',
  }
}

const captures = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, id = '']) => id)
