import type { Contribution } from '../frame'
import { HomeDraftCard } from './HomeDraftCard'
import { takeHomeMessage } from './homeTurn'

export const contribution: Contribution = {
  chatHooks: ({ chats }) => ({ takeMessage: message => takeHomeMessage(chats, message) }),
  messageCards: [{ isFor: ({ meta }) => Boolean(meta?.homeDraft), Card: HomeDraftCard }],
}
