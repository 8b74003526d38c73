import { type ComponentType, createContext, useContext } from 'react'
import type { Message } from '../../../../types'
import { lazyView } from '../../../ui'
import { CardFallbackBoundary } from '../../tools/CardFallbackBoundary'
import { CloudWakeCard } from '../../tools/CloudWakeCard'
import { HelperRows } from '../../tools/HelperRows'
import type { MessageRowProps } from './MessageRow'
import { VisualSummaryPanel } from './VisualSummaryPanel'

/** Stands under the text of the replies that it is for. */
export interface MessageCard {
  /** Asked in every frame while a reply streams in. */
  isFor(message: Message): boolean
  Card: ComponentType<MessageRowProps>
  /** It says all that the text says, and stands in its place. */
  replacesText?: boolean
}

const AmbientCardView = lazyView(
  async () => (await import('../../tools/ambient/AmbientCardView')).AmbientCardView,
)

export const chatCards: readonly MessageCard[] = [
  {
    isFor: ({ helpers }) => !!helpers?.length,
    Card: ({ message }) => <HelperRows helpers={message.helpers!} />,
  },
  {
    isFor: ({ ambientCard }) => !!ambientCard,
    Card: ({ message, onAmbientOpenTranscript, onAmbientOpenTask }) => (
      <AmbientCardView
        card={message.ambientCard!}
        onOpenTranscript={onAmbientOpenTranscript}
        onOpenTask={onAmbientOpenTask}
      />
    ),
  },
  {
    isFor: ({ cloudWake }) => !!cloudWake,
    Card: ({ message }) => <CloudWakeCard wake={message.cloudWake!} />,
  },
  {
    isFor: ({ visualSummary }) => !!visualSummary,
    Card: ({ message, onClearVisualSummary }) => (
      <VisualSummaryPanel
        visualSummary={message.visualSummary!}
        onClear={onClearVisualSummary && (() => onClearVisualSummary(message.id))}
      />
    ),
  },
]

/** A window provides those of all areas. A chat outside one, as in the gallery, has its own. */
const MessageCardsContext = createContext(chatCards)
export const MessageCardsProvider = MessageCardsContext.Provider

export const useIsToldByCard = (message: Message): boolean =>
  useContext(MessageCardsContext).some(({ replacesText, isFor }) => replacesText && isFor(message))

export function MessageCards(row: MessageRowProps) {
  return useContext(MessageCardsContext).map(
    ({ isFor, Card }, index) =>
      isFor(row.message) && (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list of cards never changes
        <CardFallbackBoundary key={index} text="This card could not be shown.">
          <Card {...row} />
        </CardFallbackBoundary>
      ),
  )
}
