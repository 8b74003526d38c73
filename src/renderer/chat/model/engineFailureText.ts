import { collapseSpaces, withoutColourCodes } from '../../../lib/base/text/plainText'
import { turnErrorLine } from '../../../lib/chat/engineTurnError'
import { MODEL_CATALOG_ENGINES } from '../../../lib/engines/catalog/modelIds'
import { onThisComputer } from '../../ui/machine'

/** "codex: …", "Claude error: …". */
const ENGINE_PREFIX = new RegExp(`^(${[...MODEL_CATALOG_ENGINES, 'qv'].join('|')})(?: error)?: *(.*)$`, 'i')

/** What programs print: a failed start, a stack, JSON, a system's code. */
const RAW = /^spawn\b|^\w*Error:|\bat \S.*:\d+:\d+|[{[]"|^E[A-Z]{4,}\b/
const LONGEST_SENTENCE = 600

/** What a person reads of a failure. A sentence that was written for them stays as it is. */
export function engineFailureText(raw: string, label?: string): string {
  const cleaned = collapseSpaces(withoutColourCodes(raw).replace(/^\s*\[stopped\]/i, ''))
  const [, named, message = cleaned] = ENGINE_PREFIX.exec(cleaned) ?? []
  const isPlain = !named && cleaned !== '' && cleaned.length <= LONGEST_SENTENCE && !RAW.test(cleaned)
  return onThisComputer(isPlain ? cleaned : turnErrorLine(message, label || named || 'Nuvro'))
}
