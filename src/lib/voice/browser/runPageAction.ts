/** Every kind of spoken action on the person's page, gathered from the families that carry them out. */
import type { PageActionKind } from '../actions/browser/pageKinds'
import type { VoiceActionsNeighbours } from '../actions/neighbours'
import type { PageAction } from './bridge'
import { namedControlActions } from './controls/namedControls'
import { fieldActions } from './fields/fieldActions'
import { focusActions } from './focus/focus'
import { readingActions } from './reading/reading'
import { tabActions } from './reading/tabs'
import { contentSummaryActions } from './summaries/content'
import { formSummaryActions } from './summaries/forms'

const actions: Record<PageActionKind, PageAction> = {
  ...readingActions,
  ...tabActions,
  ...focusActions,
  ...namedControlActions,
  ...contentSummaryActions,
  ...formSummaryActions,
  ...fieldActions,
}

export const runPageAction: VoiceActionsNeighbours['browserPages']['runPageAction'] = async (
  kind,
  payload,
  desktop,
) => {
  const done = await actions[kind](desktop, payload)
  // Many sentences end in the page's words, which may have brought their own full stop.
  return { ...done, message: done.message.replace(/(?<!\.)\.\.$/, '.') }
}
