/** How the messages of a member's runs are named and known. Pages may import this. */
import type { Message } from '../../../types'
import { RUN_CARD } from '../../threads/memberRooms'
import { isMemberRunMessage } from '../../threads/mergeMessages'

/** For the card of a review, `runId` is the member's slug. */
export const memberRunCardId = (runId: string): string => RUN_CARD + (idPart(runId) || 'run')

export const memberNextRunMessageId = (slug: string): string =>
  `member_always_on_next_${idPart(slug) || 'member'}`

export const isMemberRunCard = (message: Message): boolean =>
  isMemberRunMessage(message) && Boolean(message.id?.startsWith(RUN_CARD))

export const idPart = (text: string) =>
  text
    .replace(/[^\w.-]/g, '_')
    .replace(/^_+/, '')
    .slice(0, 72)
