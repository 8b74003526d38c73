import { Pause, Play, Square } from 'lucide-react'
import { useState } from 'react'
import { sessionName } from '../../../lib/apps/divuved/wording'
import type { Divuved99Request, Divuved99State } from '../../../types'
import { Button, TextField } from '../../ui'
import { SessionClock } from './SessionClock'
import { takeLostFocus } from './takeLostFocus'

export interface RunningSessionProps {
  session: NonNullable<Divuved99State['current']>
  arrivedAt: number
  write(request: Divuved99Request): void
}

export function RunningSession({ session, arrivedAt, write }: RunningSessionProps) {
  const { id, kind, minutes, remainingMs, paused } = session
  const [isStopping, setIsStopping] = useState(false)
  const [note, setNote] = useState('')
  return (
    <div className="apps-99-session" data-divuved-session={id} data-kind={kind}>
      <h2>{sessionName(session)}</h2>
      <SessionClock
        kind={kind}
        minutes={minutes}
        remainingMs={remainingMs}
        paused={paused}
        arrivedAt={arrivedAt}
      />
      {isStopping ? (
        <form
          className="apps-99-actions"
          onKeyDown={({ key }) => key === 'Escape' && setIsStopping(false)}
          onSubmit={event => {
            event.preventDefault()
            write({ op: 'stop', note: note.trim() || undefined })
          }}
        >
          <TextField
            ref={takeLostFocus}
            label="Note"
            hidesLabel
            placeholder="Add a note (optional)"
            value={note}
            onChange={({ target }) => setNote(target.value)}
          />
          <Button type="submit" look="danger">
            End session
          </Button>
          <Button look="quiet" onClick={() => setIsStopping(false)}>
            Keep going
          </Button>
        </form>
      ) : (
        <div className="apps-99-actions">
          <Button
            ref={takeLostFocus}
            size="large"
            look={paused ? 'primary' : 'plain'}
            icon={paused ? <Play /> : <Pause />}
            onClick={() => write({ op: paused ? 'resume' : 'pause' })}
          >
            {paused ? 'Resume' : 'Pause'}
          </Button>
          <Button size="large" look="quiet" icon={<Square />} onClick={() => setIsStopping(true)}>
            Stop
          </Button>
        </div>
      )}
    </div>
  )
}
