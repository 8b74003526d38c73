/** The stage of the desktop orb: its opinion, the choices, a proposal, the jobs, and the person's own words. */
import { X } from 'lucide-react'
import { type FormEvent, type RefObject, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { isFinished, orbJobStateLabels, orbNextMoveMessage } from '../../../lib/orb/desktop/orbJobs'
import { orbStatusLine } from '../../../lib/orb/desktop/orbThinking'
import type { OrbHandoff, OrbJob } from '../../../types'
import { Button, IconButton, TextField, usePoll } from '../../ui'
import { formatElapsed } from '../../ui/runElapsed'
import { LavaOrbGraphic } from '../LavaOrbGraphic'
import type { OrbJobStore } from './orbJobStore'
import type { OrbSession } from './orbSession'

export function DesktopOrbView({ session, store }: { session: OrbSession; store: OrbJobStore }) {
  const { thinking, jobs } = useStore(session.state)
  const saved = useStore(store, ({ turns }) => turns[session.key])
  const dismissed = useStore(store, state => state.dismissed)
  const isThinking = thinking.kind === 'thinking'
  const turn = thinking.kind === 'idle' ? saved?.turn : undefined
  const words = thinking.kind === 'idle' ? saved?.words : thinking.message
  const shownJobs = jobs.filter(({ id }) => !dismissed.includes(id))
  const isQuiet = thinking.kind === 'idle' && !turn
  const field = useRef<HTMLInputElement>(null)

  /** Focuses the text field, as the pressed button disappears with its turn. */
  function ask(words: string): void {
    void session.ask(words)
    field.current?.focus()
  }

  return (
    <>
      <div className="orb-desk-stage" data-state={isQuiet ? 'quiet' : thinking.kind}>
        <div className="orb-desk-seat">
          <LavaOrbGraphic />
        </div>
        {words && <p className="orb-desk-words">{words.split('\n').at(-1)}</p>}
        <p className="orb-desk-line">
          <span aria-live={isQuiet ? 'off' : 'polite'}>{orbStatusLine(thinking, turn)}</span>
          {isThinking && <Elapsed />}
        </p>
        {thinking.kind === 'error' && <Button onClick={() => ask(thinking.message)}>Try again</Button>}
        {turn?.basis && <p className="orb-desk-basis">{turn.basis}</p>}
        {turn?.artifact && <p className="orb-desk-artifact">{turn.artifact}</p>}
        {turn?.handoff && <Proposal handoff={turn.handoff} session={session} />}
        {turn && (
          <div className="orb-desk-choices">
            {turn.choices.map(({ label, message }) => (
              <Button key={label} size="large" title={message} onClick={() => ask(message)}>
                {label}
              </Button>
            ))}
          </div>
        )}
        {shownJobs.length > 0 && (
          <ul className="orb-desk-jobs" aria-label="Jobs">
            {shownJobs.toReversed().map(job => (
              <Job
                key={job.id}
                job={job}
                onDismiss={() => store.setState({ dismissed: [...dismissed, job.id] })}
              />
            ))}
          </ul>
        )}
        {!isThinking && shownJobs.some(isFinished) && (
          <Button look="quiet" onClick={() => ask(orbNextMoveMessage(jobs))}>
            What is the next best move?
          </Button>
        )}
      </div>
      <Composer field={field} isThinking={isThinking} onSay={session.ask} />
    </>
  )
}

function Elapsed() {
  const [startedAt] = useState(Date.now)
  const [now, setNow] = useState(startedAt)
  usePoll(() => setNow(Date.now()), 1000)
  return <small> {formatElapsed(now - startedAt)}</small>
}

function Proposal({ handoff, session }: { handoff: OrbHandoff; session: OrbSession }) {
  const { isApproving, approvalError } = useStore(session.state)
  return (
    <section className="orb-desk-proposal" aria-label="Proposal">
      <small>For {handoff.member}</small>
      <strong>{handoff.title}</strong>
      <p>{handoff.instruction}</p>
      <p>Expected result: {handoff.result}</p>
      {approvalError && <p role="alert">{approvalError}</p>}
      <div className="orb-desk-actions">
        <Button look="primary" busy={isApproving} busyLabel="Starting…" onClick={session.approve}>
          Approve
        </Button>
        <Button look="quiet" disabled={isApproving} onClick={session.dropProposal}>
          Not now
        </Button>
      </div>
    </section>
  )
}

const Job = ({ job, onDismiss }: { job: OrbJob; onDismiss(): void }) => (
  <li data-state={job.state}>
    <strong>
      {job.member}: {job.title}
    </strong>
    <small>{orbJobStateLabels[job.state]}</small>
    <IconButton label="Dismiss" icon={<X />} size="small" onClick={onDismiss} />
    <p>{job.evidence.join('\n')}</p>
  </li>
)

interface ComposerProps {
  field: RefObject<HTMLInputElement | null>
  isThinking: boolean
  onSay(words: string): void
}

function Composer({ field, isThinking, onSay }: ComposerProps) {
  const [draft, setDraft] = useState('')
  function submit(event: FormEvent): void {
    event.preventDefault()
    if (isThinking || !draft.trim()) return
    onSay(draft.trim())
    setDraft('')
  }
  return (
    <form className="orb-desk-composer" onSubmit={submit}>
      <TextField
        ref={field}
        autoFocus
        hidesLabel
        label="Say it to the Orb"
        placeholder="What do you want to move forward?"
        value={draft}
        onChange={({ target }) => setDraft(target.value)}
      />
      <Button type="submit" disabled={isThinking || !draft.trim()}>
        Start
      </Button>
    </form>
  )
}
