import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { engineLabel } from '../brain/engineHolds'

/**
 * Why a run that nobody watched left its own engine and was paid in credits, as the beginning of a sentence. Nothing for
 * a run on its own engine, or for one that never started.
 */
export function whyOnCredits({ brain, agent, preferred_engine_hold }: Fields): string | undefined {
  if (recordOf(brain).model_source !== 'nuvro_credit_fallback' || !agent) return undefined
  const { engine, model, unavailable } = recordOf(preferred_engine_hold)
  if (!textOf(engine)) return 'Its own engine could not be used'
  return `${engineLabel(engine, model)} ${unavailable ? 'could not be used' : 'is at its limit'}`
}
