import { type ReactNode, useState } from 'react'
import type { AmbientCard, AmbientTap } from '../../../../types'
import { Button, Card, Disclosure, TextField } from '../../../ui'
import { AmbientJobRow } from './AmbientJobRow'
import './ambientCard.css'
import { errorOf } from './outcomeSave'
import { useAmbientActions } from './useAmbientActions'

const TAPS: readonly AmbientTap[] = ['Used', 'Not used', 'Wrong']

const STATUS_WORDS: Record<AmbientCard['status'], string> = {
  listening: 'Listening',
  quiet: 'Quiet',
  mic: 'No microphone',
  ended: 'Listening ended',
}

interface AmbientCardViewProps {
  card: AmbientCard
  onOpenTranscript?: (path: string) => void
  onOpenTask?: (taskId: string, title: string) => void
}

/** A listening session: what was heard, what came of it, and what the person thinks of that. */
export function AmbientCardView({ card, onOpenTranscript, onOpenTask }: AmbientCardViewProps) {
  const { status, progressLine, micMessage, livePath, displayLines, ideas, jobs, reviewOnly } = card
  const actions = useAmbientActions(card)
  const error = errorOf(actions.save)
  const judged = (id: string | undefined, known?: AmbientTap | null) =>
    id ? <Taps chosen={actions.taps[id] ?? known} onTap={tap => actions.tapAmbientOutcome(id, tap)} /> : null
  return (
    <Card className="chat-tool-card chat-ambient-card">
      <header>
        <strong>{reviewOnly ? 'How did it go?' : STATUS_WORDS[status]}</strong>
        <span>{micMessage || progressLine}</span>
        {livePath && onOpenTranscript && (
          <Button size="small" look="quiet" onClick={() => onOpenTranscript(livePath)}>
            Transcript
          </Button>
        )}
      </header>
      {displayLines.length > 0 && (
        <Disclosure heading="Heard">
          {displayLines.map(({ at, text }) => (
            <p key={`${at} ${text}`}>{text}</p>
          ))}
        </Disclosure>
      )}
      <ul>
        {ideas.map(({ title, why }) => (
          <Line key={title} text={title} detail={why} />
        ))}
        {card.autoActions.map(({ id, outcomeId, label, heard }) => (
          <Line key={id} text={label} detail={heard}>
            {judged(outcomeId)}
          </Line>
        ))}
        {card.answerItems.map(({ id, label, line }) => (
          <Line key={id} text={label} detail={line}>
            {judged(id)}
          </Line>
        ))}
        {card.review?.items.map(({ id, label, line, tap }) => (
          <Line key={id} text={label} detail={line}>
            {judged(id, tap)}
          </Line>
        ))}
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
      </ul>
      <MissedRequest onSave={actions.saveMissedRequest} />
      {error && <p role="alert">{error}</p>}
    </Card>
  )
}

const Line = ({ text, detail, children }: { text: string; detail: string; children?: ReactNode }) => (
  <li>
    <div>
      <span>{text}</span>
      {children}
    </div>
    {detail && <p>{detail}</p>}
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
    >
      <TextField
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
