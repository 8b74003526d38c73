/** Reads what a child's last answer says of its outcome, its proof, its risk and the next move. */
import { joinParts } from '../../model/shared/text'
import { cutAtWord, HARD_BREAK } from '../text'

export interface CommanderCompletionSummary {
  /** There is a result to show. */
  required: boolean
  outcome: string
  proof: string
  risk: string
  next: string
  /** In markdown. */
  lines: string
  speech: string
}

export const OUTCOME_LABELS = ['Done', 'Complete', 'Completed', 'Summary', 'Result', 'Outcome']
export const RISK_LABELS = ['Risk', 'Caveat']

const ANY_LABEL = new RegExp(`^(?:${OUTCOME_LABELS.join('|')}|proof|risk|next move|next)\\s*[:-]`, 'i')

export function buildCommanderCompletionSummary(
  answer: string,
  decision: string,
): CommanderCompletionSummary {
  const text = decision.toLowerCase() === 'next' ? answer.trim() : ''
  const proof = labelledValue(text, ['Exact proof', 'Proof', 'Verified', 'Receipt'])
  const outcome = labelledValue(text, OUTCOME_LABELS) || firstPlainLine(text) || proof
  const risk = labelledValue(text, RISK_LABELS)
  const next = labelledValue(text, ['Next move', 'Next'])
  const details = Object.entries({ Proof: proof, Risk: risk, Next: next }).filter(([, value]) => value)
  const lines = joinParts(
    [
      outcome && `**Proof-ready summary:** ${outcome}`,
      ...details.map(([label, value]) => `**${label}:** ${value}`),
    ],
    HARD_BREAK,
  )
  const spoken = joinParts(
    [outcome && `Outcome: ${outcome}`, ...details.map(detail => detail.join(': '))],
    '. ',
  )
  return { required: lines !== '', outcome, proof, risk, next, lines, speech: cutAtWord(spoken, 420) }
}

/** The first label that has a line wins, wherever that line stands. Engines close the bold on either side of the colon. */
export function labelledValue(text: string, labels: readonly string[]): string {
  for (const label of labels) {
    const line = new RegExp(
      `^[ \\t]*(?:[-*][ \\t]*)?(?:\\*\\*)?${label}(?:\\*\\*)?[ \\t]*[:-](?:\\*\\*)?[ \\t]*([^\\s*].*|\\*+[^\\s*].*)`,
      'im',
    )
    const value = line.exec(text)?.[1]
    if (value) return cutAtWord(value, 260)
  }
  return ''
}

/** Without bullets, bold marks and empty lines. */
export const plainLines = (text: string): string[] =>
  text.split('\n').flatMap(
    line =>
      line
        .replaceAll('**', '')
        .replace(/^\s*[-*]\s*/, '')
        .trim() || [],
  )

const firstPlainLine = (text: string) =>
  cutAtWord(
    plainLines(text)
      .map(line => line.replace(ANY_LABEL, '').trim())
      .find(line => line && !/^(?:supervisor decision|options:|decision:)/i.test(line)),
    240,
  )
