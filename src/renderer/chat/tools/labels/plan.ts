/** A plan that an agent proposes, and the message that approves or changes it. */

import { clipText, lineStart } from '../../../../lib/base/text/plainText'
import type { Reply } from './askQuestion'

const LONGEST_PLAN = 4000
const LONGEST_CHANGE = 500

export function planBrief(input: unknown): string {
  const { plan } = (input ?? {}) as { plan?: unknown }
  if (typeof plan !== 'string') return ''
  const text = plan.replace(/\r\n?/g, '\n').replace(/\n{3,}/g, '\n\n')
  return clipText(text.trim(), LONGEST_PLAN)
}

/** Without a change it is the person's consent. */
export function planReply(change = ''): Reply {
  const wanted = lineStart(change, LONGEST_CHANGE)
  return wanted
    ? { message: `Change the plan before you start: ${wanted}`, label: wanted }
    : { message: 'Approved. Go ahead with this plan.', label: 'Approved the plan' }
}
