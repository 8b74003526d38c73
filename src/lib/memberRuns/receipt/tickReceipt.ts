/** How the receipt of a tick is named and read, for everybody who finds one. Pages use this too. */
import { firstText, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { isoFileStamp } from '../../base/text/timeTexts'
import { rejectedMemberModel } from '../../members/brain/engineHolds'

const PREFIX = 'member-operate-'
/** A batch writes a receipt of its own beside those of its ticks. */
const NAME =
  /^member-operate-(?!batch-\d{4}-\d\d-\d\dT)(.+)-(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)-(\d{3})Z\.json$/

export const tickReceiptName = (slug: string, at: Date): string => `${PREFIX}${slug}-${isoFileStamp(at)}.json`

/** Null for the name of anything else. */
export function tickOfReceipt(name: string): { slug: string; at: number } | null {
  const [, slug, date, hours, minutes, seconds, ms] = NAME.exec(name) ?? []
  return slug ? { slug, at: Date.parse(`${date}T${hours}:${minutes}:${seconds}.${ms}Z`) } : null
}

/** Written by the application's own script. The command-line tool's loop writes another shape. */
export const isOperateReceipt = (receipt: unknown): boolean =>
  textOf(recordOf(receipt).schema).startsWith('nuvro.member_operate.')

/** An engine was started and took its model. Without that, nobody has looked at what was asked. */
export function engineWorked(receipt: unknown): boolean {
  const { agent, useful_change } = recordOf(receipt)
  return useful_change === true || (isRecord(agent) && !rejectedMemberModel(receipt))
}

/** The error of a run whose engine has used up its budget. The receipt's reason begins with it. */
export const budgetStop = (usd = ''): string => `stopped at its budget of $${usd}`

export const isBudgetStop = (reason: unknown): boolean => textOf(reason).startsWith(budgetStop())

/** What the engine said at the end, else what the tick says of itself. */
export const lastWordsOf = (receipt: unknown): string => {
  const { agent, reflection } = recordOf(receipt)
  return firstText(recordOf(agent), ['output']).trim() || firstText(recordOf(reflection), ['summary']).trim()
}
