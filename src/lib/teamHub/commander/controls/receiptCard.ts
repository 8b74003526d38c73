/** The answer to a control: what it did, how things stand now, what comes next, and where that is written down. */
import { capitalizeLabel } from '../../../base/text/capitalizeLabel'
import { receiptLabel } from '../../../tasks/review/authority/lineParts'
import { joinParts } from '../../model/shared/text'
import type { SupervisorDecision } from '../supervisor/boundary'
import { HARD_BREAK } from '../text'

export interface Receipt {
  intro: string
  action: string
  state: string
  next: string
  proof: string
  decision: SupervisorDecision
}

export const receiptCard = ({ intro, action, state, next, proof, decision }: Receipt): string =>
  [
    intro,
    action === state ? `${capitalizeLabel(state)}.` : `${capitalizeLabel(action)}: ${state}.`,
    `**Next:** ${next}`,
    `**Proof:** ${proof}`,
    `**Decision:** ${decision}`,
  ].join(HARD_BREAK)

type Fact = string | number | boolean | null | undefined

/** "Label: value." for each, in the given order, without empty and unknown values; `false` and 0 stay. */
export const facts = (values: Record<string, Fact>): string =>
  joinParts(
    Object.entries(values).map(([label, value]) => (value ?? '') !== '' && `${label}: ${value}.`),
    ' ',
  )

export const shortPath = (path?: string | null): string | undefined => (path ? receiptLabel(path) : undefined)

export const shortError = (error?: string): string => error?.slice(0, 120) || 'unknown error'
