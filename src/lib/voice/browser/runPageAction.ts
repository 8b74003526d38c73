/** Every kind of spoken action on the person's page, gathered from the families that carry them out. */
import type { VoiceActionsNeighbours } from '../actions/neighbours'
import { rowOf } from '../actions/outcome'
import type { PageAction } from './bridge'
import { namedControlActions } from './controls/namedControls'
import { focusActions } from './focus/focus'
import { readingActions } from './reading/reading'
import { tabActions } from './reading/tabs'
import { contentSummaryActions } from './summaries/content'
import { formSummaryActions } from './summaries/forms'

const actions: Record<string, PageAction> = {
  ...readingActions,
  ...tabActions,
  ...focusActions,
  ...namedControlActions,
  ...contentSummaryActions,
  ...formSummaryActions,
}

export const runPageAction: VoiceActionsNeighbours['browserPages']['runPageAction'] = async (
  kind,
  payload,
  desktop,
) => rowOf(actions, kind, 'Unsupported voice desktop action.')(desktop, payload)
