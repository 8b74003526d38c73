import { hasText } from '../base/json/fields'
import { isRecord } from '../base/json/json'

/** Whether a turn went so well that its receipt can serve as an example. */
export function isTrainingEligibleReceipt(receipt: Record<string, unknown>): boolean {
  const { success, score, prompt, final, score_details: details } = receipt
  const failures = isRecord(details) ? details.failures : undefined
  return (
    success === true &&
    !(typeof score === 'number' && score < 100) &&
    hasText(prompt) &&
    hasText(final) &&
    !(Array.isArray(failures) && failures.length > 0) &&
    !/\b(?:tool budget|max turns) reached\b/i.test(final)
  )
}
