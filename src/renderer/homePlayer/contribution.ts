import type { Contribution } from '../frame'
import { lazyView } from '../ui'
import { takeHomeMessage } from './homeTurn'

const HomeDraftCard = lazyView(async () => (await import('./HomeDraftCard')).HomeDraftCard)

export const contribution: Contribution = {
  chatHooks: ({ chats }) => ({ takeMessage: message => takeHomeMessage(chats, message) }),
  messageCards: [{ isFor: ({ meta }) => Boolean(meta?.homeDraft), Card: HomeDraftCard }],
}
