import { clipText, ellipsizeStart } from '../../../lib/base/text/plainText'
import { pluralize } from '../../../lib/base/text/pluralize'

export interface ReceiptCall {
  id: string
  status: string
  /** What it did; otherwise the status gives the word. */
  verb?: string
  /** What it acted on. */
  object: string
  detail?: string
}

const LONGEST_OBJECT = 48

/** While something runs, only that counts; what has ended is listed when the person asks for it. */
export function listedCalls(
  calls: ReceiptCall[],
  isOpen: boolean,
): { hasFinished: boolean; listed: ReceiptCall[] } {
  const running = calls.filter(({ status }) => status === 'running')
  if (running.length > 0) return { hasFinished: false, listed: running }
  const hasFinished = calls.every(({ status }) => status === 'completed' || status === 'failed')
  if (hasFinished) return { hasFinished, listed: isOpen ? calls : [] }
  return { hasFinished, listed: calls.filter(({ status }) => status !== 'completed') }
}

/** The heading of finished calls of which nothing better can be said. */
export function countedSummary(all: number, failed: number): string {
  if (failed === 0) return `Did ${things(all)}`
  return `${failed < all ? `${failed} of ` : ''}${things(all)} failed`
}

export const things = (count: number): string => pluralize(count, 'thing')

const verbs: Record<string, string> = {
  running: 'Working on',
  completed: 'Finished',
  failed: 'Could not finish',
}

export const verbOf = ({ verb, status }: ReceiptCall): string => verb ?? verbs[status] ?? 'Waiting for'

/** The end of a path says more than its beginning; a sentence is cut at its end. */
export const shortObject = (object: string): string =>
  (/^\S*[\\/]\S*$/.test(object) ? ellipsizeStart : clipText)(object, LONGEST_OBJECT)
