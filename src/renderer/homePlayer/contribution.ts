import type { Contribution } from '../frame'
import { forOwnedChats } from '../members/room/forOwnedChats'
import { settingsBlock } from '../settings/settingsBlock'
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
  settings: [
    settingsBlock('computer', async () => (await import('./fleet/LendingSettings')).LendingSettings),
  ],
  messageCards: [{ isFor: ({ meta }) => Boolean(meta?.homeDraft), Card: HomeDraftCard }],
}
