/** The line that tells what a press did to the whole team. */

import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import { pluralize } from '../../../lib/base/text/pluralize'
import { waitsOn } from '../../../lib/memberRuns/story/waitReason'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { MemberOperateResult } from '../../../types'
import { whyNotStarted } from '../state/tickOutcome'
import type { TeamAction } from './reducers'

export const NOBODY_TO = {
  wake: 'Every visible member is awake.',
  sleep: 'No visible member is awake.',
  operate: 'No visible member can run yet.',
}

export function beginNotice(action: TeamAction, members: number, changesCadence: boolean): string {
  const doing = { wake: 'Waking', sleep: 'Sleeping', operate: 'Running' }[action]
  const cadence = action === 'wake' ? 'resuming loop cadence' : 'pausing loop cadence'
  return `${sentenceOf(members > 0 && `${doing} ${pluralize(members, 'member')}`, changesCadence && cadence)}...`
}

export function endNotice(
  action: 'wake' | 'sleep',
  members: number,
  { changedCadence = false, unpaid = 0 },
): string {
  const [cadence, done] =
    action === 'wake' ? ['resumed loop cadence', 'woke'] : ['paused loop cadence', 'slept']
  return `${sentenceOf(
    changedCadence && cadence,
    members > 0 && `${done} ${pluralize(members, 'member')}`,
    unpaid > 0 && `left ${unpaid} asleep whose daily spend limit allows no run now`,
  )}.`
}

export function operateNotice(
  outcomes: PromiseSettledResult<MemberOperateResult>[],
  skipped: { contractBlocked: number; backendOnly: number },
): string {
  const answers = outcomes.flatMap(outcome =>
    outcome.status === 'fulfilled' && outcome.value.ok ? [outcome.value] : [],
  )
  const failed = outcomes.length - answers.length
  const reasons = answers.map(waitsOn).filter(Boolean)
  const others = reasons.filter(reason => reason !== 'experiment review')
  const reviews = reasons.length - others.length
  const held = answers.flatMap(answer => (waitsOn(answer) ? [] : (whyNotStarted(answer) ?? [])))
  return `${joinParts([
    `Ran ${pluralize(answers.length - reasons.length - held.length, 'active work cycle')}`,
    reviews > 0 && `${pluralize(reviews, 'experiment review')} waiting`,
    others.length > 0 && `${others.length} waiting on ${others[0]}`,
    held.length > 0 && `${held.length} did not start, because ${held[0]}`,
    failed > 0 && `${failed} failed`,
    skipped.contractBlocked > 0 && `skipped ${skipped.contractBlocked} contract-blocked`,
    skipped.backendOnly > 0 && `skipped ${skipped.backendOnly} backend-only`,
  ])}.`
}

const sentenceOf = (...parts: (string | false)[]) => capitalizeLabel(joinParts(parts, ' and '))
