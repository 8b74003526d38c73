import type { Contribution } from '../frame'
import { forOwnedChats } from '../members/room/forOwnedChats'
import { lazyView } from '../ui'
import { takeHomeMessage } from './homeTurn'
import { takeUncheckedMessage } from './privateCheck'

const HomeDraftCard = lazyView(async () => (await import('./HomeDraftCard')).HomeDraftCard)

export const contribution: Contribution = {
  chatHooks: workbench => ({
    takeMessage: message =>
      takeHomeMessage(workbench.chats, message) ?? takeUncheckedMessage(workbench, message),
  }),
  aboveComposer: [forOwnedChats(async () => (await import('./HomeBars')).HomeBars)],
  messageCards: [{ isFor: ({ meta }) => Boolean(meta?.homeDraft), Card: HomeDraftCard }],
}
