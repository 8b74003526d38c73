import { Check, MessageCircle, SmilePlus, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import { nameOf } from '../../../lib/feed/view/conversation'
import { type FeedCard, REACTIONS } from '../../../lib/feed/view/records'
import { asksForDecision } from '../../../lib/feed/view/state/cardState'
import { workingLine } from '../../../lib/feed/view/words/statusLines'
import { Button, IconButton, Popover, PopoverClose } from '../../ui'
import { Face } from '../parts'
import { useCards, useFeed, useView } from '../sessionContext'

/** The row keeps its height after a decision. */
export function CardActions({ card, children }: { card: FeedCard; children: ReactNode }) {
  const { decisions, openTalk, skipSetupQuestion } = useFeed()
  const { id } = card
  const asks = useCards(state => asksForDecision(state, id))
  const choice = useCards(({ marks, exits }) => marks[id]?.choice ?? exits[id]?.kind)
  const isTalking = useView(({ talkId }) => talkId === id)
  const isSetupQuestion = useView(({ setup }) => setup.waiting === id)
  const toggleTalk = () => openTalk(isTalking ? null : id)
  /** The pressed button goes, and the focus with it. */
  const thenFocusCard = (act: () => unknown) => (event: { currentTarget: Element }) => {
    event.currentTarget.closest<HTMLElement>('[data-card-id]')?.focus({ preventScroll: true })
    act()
  }

  return (
    <div className="feed-actions">
      {asks && (
        <>
          <Button
            className="feed-approve"
            icon={<Check />}
            aria-keyshortcuts="a"
            onClick={thenFocusCard(() => decisions.decide(id, 'approve'))}
          >
            Approve
          </Button>
          <Button look="quiet" aria-keyshortcuts="e" aria-expanded={isTalking} onClick={toggleTalk}>
            Talk
          </Button>
          <Button
            look="quiet"
            aria-keyshortcuts="x"
            onClick={thenFocusCard(() => decisions.decide(id, 'dismiss'))}
          >
            Dismiss
          </Button>
        </>
      )}
      {isSetupQuestion && (
        <>
          {!asks && (
            <Button aria-expanded={isTalking} onClick={toggleTalk}>
              Answer
            </Button>
          )}
          <Button look="quiet" onClick={() => skipSetupQuestion(id)}>
            Skip
          </Button>
        </>
      )}
      {choice && <Decided card={card} isApproved={choice === 'approve'} />}
      {!asks && !choice && !isSetupQuestion && (
        <IconButton
          label="Comment"
          shortcut="E"
          icon={<MessageCircle />}
          aria-expanded={isTalking}
          onClick={toggleTalk}
        />
      )}
      <CommentsLine card={card} onOpen={toggleTalk} />
      {card.social && <FeedCardReactions card={card} />}
      <span className="feed-actions-end">
        {!card.needsDecision && !choice && (
          <IconButton
            className="feed-on-hover"
            label="Dismiss"
            shortcut="X"
            icon={<X />}
            onClick={() => decisions.dismiss(id)}
          />
        )}
        {children}
      </span>
    </div>
  )
}

function Decided({ card, isApproved }: { card: FeedCard; isApproved: boolean }) {
  const isWaiting = useCards(({ marks }) => marks[card.id]?.waiting)
  const line = useView(({ now }) => (card.run ? workingLine(card, card.author.name, now) : null))
  return (
    <p className="feed-decided" role="status" data-approved={isApproved || undefined}>
      {isApproved ? <Check /> : <X />}
      <strong>{isApproved ? 'Approved' : 'Dismissed'}</strong>
      <span>{isApproved && (line ?? (isWaiting && 'It starts when a teammate is free.'))}</span>
    </p>
  )
}

function CommentsLine({ card, onOpen }: { card: FeedCard; onOpen(): void }) {
  const count = card.replyCount + card.messageCount
  if (count === 0) return null
  const people = [...new Map(card.replies.map(({ author }) => [nameOf(author), author])).values()]
  return (
    <Button
      look="quiet"
      className="feed-comments"
      data-comments={card.id}
      title={people.map(nameOf).join(', ') || undefined}
      onClick={onOpen}
      icon={
        people.length > 0 && (
          <span className="feed-faces">
            {people
              .slice(0, 3)
              .reverse()
              .map(who => (
                <Face key={nameOf(who)} who={who} size={18} />
              ))}
          </span>
        )
      }
    >
      {pluralize(count, 'comment')}
    </Button>
  )
}

function FeedCardReactions({ card }: { card: FeedCard }) {
  const { comments, client } = useFeed()
  const choices = REACTIONS.map(emoji => (
    <PopoverClose key={emoji}>
      <Button look="quiet" onClick={() => comments.react(card, emoji)}>
        {emoji}
      </Button>
    </PopoverClose>
  ))
  return (
    <>
      {card.reactions.map(({ emoji, count, names, mine }) => (
        <Button
          key={emoji}
          look="quiet"
          size="small"
          aria-pressed={mine}
          title={names.join(', ') || undefined}
          onClick={() => comments.react(card, emoji)}
        >
          {emoji} {count}
        </Button>
      ))}
      {client.isLocal && (
        <Popover
          label="Reactions"
          className="feed-reactions"
          side="top"
          trigger={<IconButton className="feed-on-hover" label="React" icon={<SmilePlus />} />}
        >
          {choices}
        </Popover>
      )}
    </>
  )
}
