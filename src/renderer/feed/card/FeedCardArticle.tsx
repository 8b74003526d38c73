import { ChevronDown, CornerUpLeft, ShieldAlert, X } from 'lucide-react'
import { memo, type Ref, useId, useState } from 'react'
import { useStore } from 'zustand'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import { nameOf } from '../../../lib/feed/view/conversation'
import type { FeedCard } from '../../../lib/feed/view/records'
import { asksForDecision } from '../../../lib/feed/view/state/cardState'
import { plainTeamWords } from '../../../lib/feed/view/words/plainWords'
import { workingLine } from '../../../lib/feed/view/words/statusLines'
import { IconButton } from '../../ui'
import { Age, Dots, Face, Problem, TextButton, Words } from '../parts'
import { useCards, useFeed, useView } from '../sessionContext'
import { FeedAnswersList } from '../talk/FeedAnswersList'
import { FeedTalkPanel } from '../talk/FeedTalkPanel'
import { HostLine } from '../talk/HostLine'
import { CardActions } from './CardActions'
import { CardProof } from './CardProof'
import { CardVisual } from './CardVisual'
import './card.css'

interface FeedCardProps {
  card: FeedCard
  cardRef?: Ref<HTMLElement>
  /** On the shelf, while the same card may be in the list too. */
  isOnShelf?: boolean
}

const REVISED_MS = 60_000
/** A text beyond this is shown in part until the card is opened. */
const LONG_TEXT = 420

export const FeedCardArticle = memo(function FeedCardArticle({
  card,
  cardRef,
  isOnShelf = false,
}: FeedCardProps) {
  const { comments, toggleCard, showError } = useFeed()
  const { id, title, body, why } = card
  const expanded = useView(state => state.expanded.has(id))
  const isTalking = useView(
    ({ talkId, isShelfOpen, shelfCardId }) =>
      talkId === id && isOnShelf === (isShelfOpen && shelfCardId === id),
  )
  const isFocused = useView(({ focusedId }) => focusedId === id && !isOnShelf)
  const error = useCards(({ errors }) => errors[id])
  const notice = useCards(({ notices }) => notices[id])
  const choice = useCards(({ exits }) => exits[id]?.kind)
  const hostError = useStore(comments.state, ({ hostErrors }) => hostErrors[id])
  // A proposal leads with its reason.
  const lead = (title && why) || body
  const isLong = lead.length > LONG_TEXT || lead.split('\n').length > 6
  const rest = [lead !== body && body, why !== lead && why, card.detail].filter(
    text => typeof text === 'string' && text !== '',
  ) as string[]
  const hasMore =
    isLong ||
    rest.length + card.story.length + card.trail.length > 0 ||
    card.sparkedBy ||
    card.proof ||
    card.source.type === 'task'

  return (
    <article
      ref={cardRef}
      id={isOnShelf ? undefined : `card-${id}`}
      className="feed-card"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the articles of a feed take the focus
      tabIndex={0}
      aria-label={title || `${nameOf(card.author)}: ${body.slice(0, 80)}`}
      data-card-id={id}
      data-kind={card.kind}
      data-focused={isFocused || undefined}
      data-decided={choice}
    >
      <Face who={card.author} size={36} />
      <div className="feed-card-main">
        <FeedCardByline card={card} />
        <Origin id={card.resultOf} />
        {title && <h2>{title}</h2>}
        {lead && (
          <p className="feed-card-text" data-cut={(isLong && !expanded) || undefined}>
            <Words text={lead} />
          </p>
        )}
        {card.visual && <CardVisual visual={card.visual} />}
        {expanded && <Details card={card} texts={rest} />}
        <CardProof card={card} expanded={expanded} />
        <Standing card={card} />
        <CardActions card={card}>
          {hasMore && (
            <IconButton
              className="feed-card-more"
              label={expanded ? 'Less' : 'More'}
              shortcut="↵"
              icon={<ChevronDown />}
              aria-expanded={expanded}
              onClick={() => toggleCard(id)}
            />
          )}
        </CardActions>
        <Problem>
          {error && (
            <>
              {error}
              <IconButton label="Close" icon={<X />} size="small" onClick={() => showError(id, null)} />
            </>
          )}
        </Problem>
        {isTalking ? <FeedTalkPanel card={card} /> : <FeedAnswersList card={card} />}
        <HostLine discussion={card.discussion} error={hostError} onRetry={() => comments.discuss(id, true)} />
        {notice?.refused ? (
          <Problem>{notice.text}</Problem>
        ) : (
          notice && (
            <p className="feed-note" role="status">
              {notice.text}
            </p>
          )
        )}
      </div>
    </article>
  )
})

function FeedCardByline({ card }: { card: FeedCard }) {
  const { id, author, poweredBy, backers, backerCount } = card
  const [showsBackers, setShowsBackers] = useState(false)
  const listId = useId()
  const isListedAmongOthers = useView(({ filter }) => filter === 'all')
  const needsYou = useCards(state => asksForDecision(state, id))
  // A fresh decision is shown by the actions.
  const wasApproved = useCards(
    ({ exits }) => !exits[id] && !card.needsDecision && card.decision?.choice === 'approve',
  )
  const revisedAt = useCards(state => state.revisedAt[id] ?? 0)
  const isRevised = useView(({ now }) => now - revisedAt < REVISED_MS)
  return (
    <header className="feed-byline">
      <strong>{nameOf(author)}</strong>
      {poweredBy && (
        <span className="feed-tag" title={poweredBy}>
          {poweredBy.split(/\s[·(-]/)[0]}
        </span>
      )}
      {backerCount === 1 && <span>and {backers[0]?.name ?? '1 other'}</span>}
      {backerCount > 1 && (
        <span>
          and{' '}
          <TextButton
            aria-expanded={showsBackers}
            aria-controls={listId}
            onClick={() => setShowsBackers(!showsBackers)}
          >
            {backerCount} others
          </TextButton>
        </span>
      )}
      {showsBackers && <span id={listId}>({backers.map(({ name }) => name).join(', ')})</span>}
      <Age at={card.createdAt} />
      <span className="feed-byline-end">
        {isRevised && <span className="feed-tag">Revised</span>}
        {wasApproved && <span className="feed-tag">Approved</span>}
        {needsYou && isListedAmongOthers && (
          <span className="feed-tag" data-tone="accent">
            Needs you
          </span>
        )}
        {card.state === 'failed' ? (
          <span className="feed-tag" data-tone="danger">
            Failed
          </span>
        ) : (
          card.kind === 'result' && (
            <span className="feed-tag" data-tone="success">
              Result
            </span>
          )
        )}
      </span>
    </header>
  )
}

/** The card whose work this one reports. */
function Origin({ id }: { id: string | null }) {
  const { jumpTo } = useFeed()
  const origin = useCards(({ byId }) => byId[id ?? ''])
  if (!origin) return null
  return (
    <p className="feed-note feed-origin">
      <CornerUpLeft />
      <TextButton onClick={() => jumpTo(origin.id)}>{origin.title || origin.body}</TextButton>
    </p>
  )
}

function Details({ card: { story, trail, sparkedBy }, texts }: { card: FeedCard; texts: string[] }) {
  const steps = [...new Set([...story, ...trail])]
  return (
    <>
      {[...new Set(texts)].map(text => (
        <p key={text} className="feed-card-text">
          <Words text={text} />
        </p>
      ))}
      {steps.length > 0 && (
        <ul className="feed-story">
          {steps.map(step => (
            <li key={step}>{step}</li>
          ))}
        </ul>
      )}
      {sparkedBy && <p className="feed-note">Sparked by: {sparkedBy}</p>}
    </>
  )
}

/** What the person should know before they decide, or how the work goes. */
function Standing({ card }: { card: FeedCard }) {
  const { needsDecision, lastFailure, guardedLane, progress, run } = card
  const line = useView(({ now }) => workingLine(card, card.author.name, now))
  // A fresh decision is shown by the actions, and the card keeps its height.
  const isJustDecided = useCards(({ exits }) => card.id in exits)
  const [wasGuarded] = useState(needsDecision)
  return (
    <>
      {guardedLane && wasGuarded && (
        <p className="feed-note">
          <ShieldAlert /> {capitalizeLabel(guardedLane.replaceAll('_', ' '))} always needs your yes.
        </p>
      )}
      {line && !(isJustDecided && run) && (
        <p className="feed-note">
          {run?.status === 'running' && <Dots />} {line}{' '}
          {plainTeamWords((run ? progress : lastFailure) ?? '')}
        </p>
      )}
      {card.state === 'failed' && !line && lastFailure && (
        <p className="feed-note">{plainTeamWords(lastFailure)}</p>
      )}
      {needsDecision && !card.canDecide && (
        <p className="feed-note">
          {plainTeamWords(card.cannotDecideReason ?? 'This cannot be decided here.')}
        </p>
      )}
    </>
  )
}
