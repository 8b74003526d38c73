/** What is shown with a comment, on the card and in its talk. */
import { useId, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import { type ConversationRow, canBecomeWork } from '../../../lib/feed/view/conversation'
import type { FeedCard, FeedOutcome, FeedWork } from '../../../lib/feed/view/records'
import { plainTeamWords } from '../../../lib/feed/view/words/plainWords'
import { workStatusLine } from '../../../lib/feed/view/words/statusLines'
import { Button } from '../../ui'
import type { LiveAnswer } from '../model/talks'
import { Dots, Problem, TextButton } from '../parts'
import { useFeed, useView } from '../sessionContext'

export const Badge = ({ word }: { word?: string | null }) =>
  word && <span className="feed-tag">{capitalizeLabel(word)}</span>

/** A comment's outcome, and the work that came of it, or could. */
export function CommentSequel({
  card,
  replyId,
  who,
  kind,
}: { card: FeedCard; replyId: string } & Pick<ConversationRow, 'who' | 'kind'>) {
  const { comments } = useFeed()
  const offersWork = useView(({ abilities }) => abilities.work)
  const { busy, failure } = useWorkStart(card, replyId)
  const work = card.work.find(work => work.replyId === replyId)
  return (
    <>
      {offersWork && canBecomeWork(card, replyId, who, kind) && (
        <TextButton
          data-do-this
          aria-label={`Do this: ${who.name}`}
          disabled={busy}
          onClick={() => comments.startWork(card, replyId)}
        >
          {busy ? 'Starting' : 'Do this'}
        </TextButton>
      )}
      {kind === 'outcome' && card.outcome?.replyId === replyId && (
        <OutcomeChip outcome={card.outcome} onChoose={choice => comments.comment(card, choice)} />
      )}
      {work ? <FeedWorkRow card={card} work={work} /> : <Problem>{failure}</Problem>}
    </>
  )
}

function useWorkStart({ id }: FeedCard, replyId: string) {
  const start = useStore(useFeed().comments.state, ({ workStarts }) =>
    workStarts[id]?.replyId === replyId ? workStarts[id] : undefined,
  )
  return { busy: start?.message === null, failure: start?.message }
}

export function FeedWorkRow({ card, work }: { card: FeedCard; work: FeedWork }) {
  const { comments, jumpTo } = useFeed()
  const { status, routedVia, contextText, nextAction, nextOwnerName } = work
  const { busy, failure } = useWorkStart(card, work.replyId)
  const [showsContext, setShowsContext] = useState(false)
  const contextId = useId()
  const isUnderWay = busy || status === 'starting' || status === 'working'
  const opens = work.resultCardId ?? (status === 'needs_you' ? work.cardId : null)
  return (
    <div className="feed-work">
      <p className="feed-line" role="status" aria-busy={isUnderWay} data-work-status={status}>
        <strong>{capitalizeLabel(work.member)}</strong>
        <span data-failed={status === 'failed' || undefined}>{plainTeamWords(workStatusLine(work))}</span>
        {routedVia && <span data-work-routed>via {routedVia}</span>}
        {nextAction && (
          <span>
            Next{nextOwnerName && ` for ${nextOwnerName}`}: {nextAction}
          </span>
        )}
        {isUnderWay && <Dots />}
        {contextText && (
          <TextButton
            aria-expanded={showsContext}
            aria-controls={contextId}
            onClick={() => setShowsContext(!showsContext)}
          >
            What was sent
          </TextButton>
        )}
        {opens && <TextButton onClick={() => jumpTo(opens)}>Open</TextButton>}
        {status === 'failed' && work.canRetry && (
          <TextButton disabled={busy} onClick={() => comments.startWork(card, work.replyId, true)}>
            Try again
          </TextButton>
        )}
      </p>
      {showsContext && <blockquote id={contextId}>{contextText}</blockquote>}
      <Problem>{failure}</Problem>
    </div>
  )
}

function OutcomeChip({
  outcome: { next, owner, needsYou, decided },
  onChoose,
}: {
  outcome: FeedOutcome
  onChoose(choice: string): Promise<unknown>
}) {
  const [busy, setBusy] = useState(false)
  // A second press can come before the buttons are drawn as disabled.
  const isSending = useRef(false)
  const isYours = owner.type === 'user'

  async function choose(choice: string): Promise<void> {
    if (isSending.current) return
    isSending.current = true
    setBusy(true)
    await onChoose(choice)
    isSending.current = false
    setBusy(false)
  }

  return (
    <div className="feed-outcome" data-outcome={needsYou ? 'needs-you' : isYours ? 'yours' : 'handed'}>
      <p className="feed-line">
        <strong>Next</strong>
        {next}
        <span className="feed-tag" data-tone={needsYou || isYours ? 'accent' : undefined}>
          {needsYou ? 'Needs you' : isYours ? 'Yours next' : `${owner.name} has it next`}
        </span>
        {decided && <span>You chose {decided}</span>}
      </p>
      {needsYou && (
        <fieldset className="feed-choices" aria-label={needsYou.question} disabled={busy}>
          {needsYou.question}
          {[...new Set(needsYou.choices)].map(choice => (
            <Button key={choice} size="small" onClick={() => choose(choice)}>
              {choice}
            </Button>
          ))}
        </fieldset>
      )}
    </div>
  )
}

/** A member's answer while it is written, or why there is none. */
export function LiveWords({ live: { state, text, retry } }: { live: LiveAnswer }) {
  if (state === 'refused')
    return (
      <span role="status">
        <span data-failed>{text}</span> {retry && <TextButton onClick={retry}>Retry</TextButton>}
      </span>
    )
  if (text) return <span data-live>{text}</span>
  return (
    <span>
      <Dots label="Typing" /> {state === 'waiting' && 'About to answer'}
    </span>
  )
}
