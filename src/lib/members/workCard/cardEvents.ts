/** What a member's work card hears of beside the steps of a run. */
import type { MemberLoopEvent, MemberWorkCard } from '../../../types'
import { isInFlight, memberLoopLineNeedsYou } from './labels'
import type { MemberWorkCardEvent } from './workCard'

type LoopEvent = Pick<MemberLoopEvent, 'type'> & Partial<MemberLoopEvent>

/** Only a loop's start, its end and its asks reach the card. Undefined leaves the card as it is. */
export function loopCardEvent(event: LoopEvent, card?: MemberWorkCard): MemberWorkCardEvent | undefined {
  const { type, slug, line = '', code, signal } = event
  if (type === 'started') return isInFlight(card) ? undefined : { type, slug }
  if (type === 'exit' && !code && !signal)
    return { type, slug, ok: true, result: line || 'Finished this wake loop.' }
  if (type === 'exit' || type === 'error') return { type: 'error', slug, error: line || 'Wake loop stopped.' }
  return memberLoopLineNeedsYou(line)
    ? { type: 'progress', slug, progress: { kind: 'waiting', text: line } }
    : undefined
}

/** The person's word ends the card. */
export function endedByPerson(
  slug: string,
  label: 'Accepted' | 'Passed' | 'Asleep' | 'Stopped',
): MemberWorkCardEvent {
  const status = label === 'Accepted' || label === 'Passed' ? 'done' : 'stopped'
  return { type: 'exit', slug, ok: true, result: `${label}.`, outcome: { status, label } }
}
