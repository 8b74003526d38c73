import type { ToolCall } from '../../../types'
import { countedSummary, things } from '../../ui/cards/toolReceiptCalls'
import { toolActivitySummary } from './labels/toolActivitySummary'

/** The line above a run of tool calls. What the person declined isn't counted among what was done. */
export function toolGroupHeading(calls: readonly ToolCall[], live: boolean): string | undefined {
  if (calls.some(({ done }) => !done))
    return live ? toolActivitySummary(calls) : 'Stopped · result unconfirmed'
  const tried = calls.filter(({ declined }) => !declined)
  const failed = tried.filter(({ failed }) => failed).length
  const declined = calls.length - tried.length
  return [
    tried.length > 0 && (toolActivitySummary(tried) ?? countedSummary(tried.length, failed)),
    declined > 0 && `Declined ${things(declined)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
