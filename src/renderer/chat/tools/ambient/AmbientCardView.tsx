import { Children, type ReactNode, useState } from 'react'
import { ambientElapsed, ambientStatusWord, autoActionLine } from '../../../../lib/ambient/cardWords'
import { pluralize } from '../../../../lib/base/text/pluralize'
import type { AmbientCard, AmbientTap } from '../../../../types'
import { Button, Card, TextField, usePoll } from '../../../ui'
import { AmbientJobRow } from './AmbientJobRow'
import './ambientCard.css'
import { errorOf } from './outcomeSave'
import { useAmbientActions } from './useAmbientActions'

const TAPS: readonly AmbientTap[] = ['Used', 'Not used', 'Wrong']

const CLOCK_MS = 20_000

interface AmbientCardViewProps {
  card: AmbientCard
  onOpenTranscript?: (path: string) => void
  onOpenTask?: (taskId: string, title: string) => void
}

/** A listening session: what was heard, what came of it, and what the person thinks of that. */
export function AmbientCardView({ card, onOpenTranscript, onOpenTask }: AmbientCardViewProps) {
  const { status, progressLine, livePath, displayLines, ideas, jobs, review, reviewOnly } = card
  const actions = useAmbientActions(card)
  const error = errorOf(actions.save)
  // Nothing is learned from a private session.
  const judged = (id: string | undefined, known?: AmbientTap | null, date?: string) =>
    id && !card.privateMode ? (
      <Taps chosen={actions.taps[id] ?? known} onTap={tap => actions.tapAmbientOutcome(id, tap, date)} />
    ) : null
  return (
    <Card className="chat-tool-card chat-ambient-card" data-status={status}>
      <header>
        <strong>{reviewOnly ? 'How did it go?' : titleOf(card)}</strong>
        {!reviewOnly && <Counters card={card} />}
        {livePath && !card.privateMode && onOpenTranscript && (
          <Button size="small" look="quiet" onClick={() => onOpenTranscript(livePath)}>
            Transcript
          </Button>
        )}
      </header>
      {displayLines.length > 0 && (
        <blockquote aria-label="Heard">
          {displayLines.map(({ at, text }) => (
            <p key={`${at} ${text}`}>{text}</p>
          ))}
        </blockquote>
      )}
      <Lines heading="Ideas">
        {ideas.map(({ title, why }) => (
          <Line key={title} text={title} detail={why} />
        ))}
      </Lines>
      <Lines heading="Answers and actions">
        {card.answerItems.map(({ id, label, line }) => (
          <Line key={id} text={label} detail={line}>
            {judged(id)}
          </Line>
        ))}
        {card.autoActions.map(action => (
          <Line key={action.id} text={autoActionLine(action)}>
            {action.undoable && !action.undone && (
              <Button
                size="small"
                busy={actions.save.status === 'saving' && actions.save.id === action.id}
                onClick={() => actions.undoAutoAction(action.id)}
              >
                Undo
              </Button>
            )}
            {judged(action.outcomeId)}
          </Line>
        ))}
      </Lines>
      <Lines heading="Work for the team">
        {jobs.map(job => (
          <AmbientJobRow
            key={job.id}
            job={job}
            approval={actions.approval}
            onApprove={reviewOnly ? undefined : actions.approveAmbientJob}
            onOpenTask={onOpenTask}
          >
            {judged(job.outcomeId)}
          </AmbientJobRow>
        ))}
      </Lines>
      <Lines heading="From an earlier session">
        {review?.items.map(({ id, label, line, tap }) => (
          <Line key={id} text={label} detail={line}>
            {judged(id, tap, review.date)}
          </Line>
        ))}
      </Lines>
      {(card.startedAt || reviewOnly) && !card.privateMode && (
        <MissedRequest onSave={actions.saveMissedRequest} />
      )}
      {progressLine && <small>{progressLine}</small>}
      {error && <p role="alert">{error}</p>}
    </Card>
  )
}

const titleOf = ({ preset, privateMode }: AmbientCard) =>
  privateMode ? 'Private mode' : preset === 'night' ? 'Night mode' : 'Ambient mode'

function Counters({ card }: { card: AmbientCard }) {
  const { startedAt, endedAt, linesHeard, answers, thoughts, creditsSpent } = card
  const [now, setNow] = useState(Date.now)
  usePoll(() => setNow(Date.now()), endedAt ? 0 : CLOCK_MS)
  const counters = [
    ambientStatusWord(card),
    ambientElapsed(startedAt, endedAt ?? Math.max(now, card.updatedAt)),
    linesHeard && `${pluralize(linesHeard, 'line')} heard`,
    answers && pluralize(answers, 'answer'),
    thoughts && pluralize(thoughts, 'thought'),
    creditsSpent && pluralize(creditsSpent, 'credit'),
  ]
  return <span>{counters.filter(Boolean).join(' · ')}</span>
}

const Lines = ({ heading, children }: { heading: string; children: ReactNode }) =>
  Children.toArray(children).length > 0 && (
    <section>
      <h4>{heading}</h4>
      <ul>{children}</ul>
    </section>
  )

const Line = ({ text, detail, children }: { text: string; detail?: string; children?: ReactNode }) => (
  <li>
    <div>
      <span>{text}</span>
      {children}
    </div>
    {detail && detail !== text && <p>{detail}</p>}
  </li>
)

const Taps = ({ chosen, onTap }: { chosen?: AmbientTap | null; onTap: (tap: AmbientTap) => void }) => (
  <span className="chat-ambient-taps">
    {TAPS.map(tap => (
      <Button key={tap} size="small" look="quiet" aria-pressed={tap === chosen} onClick={() => onTap(tap)}>
        {tap}
      </Button>
    ))}
  </span>
)

function MissedRequest({ onSave }: { onSave: (text: string) => Promise<boolean> }) {
  const [state, setState] = useState<'closed' | 'open' | 'saved'>('closed')
  const [text, setText] = useState('')
  if (state !== 'open')
    return (
      <footer>
        {state === 'saved' && 'Saved. '}
        <Button size="small" look="quiet" onClick={() => setState('open')}>
          You missed one
        </Button>
      </footer>
    )
  return (
    <form
      className="chat-tool-answering"
      onSubmit={async event => {
        event.preventDefault()
        if (!(await onSave(text))) return
        setText('')
        setState('saved')
      }}
      onKeyDown={({ key }) => key === 'Escape' && setState('closed')}
    >
      <TextField
        autoFocus
        label="What you asked for"
        hidesLabel
        placeholder="What did you ask for?"
        value={text}
        onChange={event => setText(event.target.value)}
      />
      <Button type="submit">Save</Button>
    </form>
  )
}
