import { useStore } from 'zustand'
import { MINUTE_MS } from '../../../lib/base/durations'
import { localDateFormat } from '../../../lib/base/text/localFormat'
import { pluralize } from '../../../lib/base/text/pluralize'
import { Button, usePoll } from '../../ui'
import { type ReplayDay, workingAt } from '../model/replay'
import { membersOf, nameOf } from '../model/team'
import { Note, type OfVisit, WhenRead } from './parts'

const BEAT_MS = 400

const written = localDateFormat({
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})

export function ReplayBoard({ visit, onClose }: OfVisit & { onClose(): void }) {
  const { replay } = visit
  const { day: reading, history } = useStore(replay.state)
  if (!reading) return null
  return (
    <section className="world-card world-foot" aria-label="Replay">
      <header className="world-line">
        <h2>Replay</h2>
        <Button size="small" onClick={onClose}>
          Close
        </Button>
      </header>
      <WhenRead reading={reading} loading="Reading saved work…" unavailable="Saved work could not be read.">
        {day => (
          <>
            {day.runs.length > 0 ? <Player visit={visit} day={day} /> : <Note>No saved work runs yet.</Note>}
            <div className="world-line">
              <Button size="small" disabled={!day.earlier} onClick={() => replay.earlierDay(day)}>
                Earlier day
              </Button>
              <Button size="small" disabled={history.length === 0} onClick={replay.laterDay}>
                Later day
              </Button>
            </div>
          </>
        )}
      </WhenRead>
    </section>
  )
}

function Player({ visit: { replay, team }, day }: OfVisit & { day: ReplayDay }) {
  const state = useStore(replay.state)
  const members = membersOf(useStore(team.state))
  usePoll(() => state.isPlaying && replay.advance(day), state.isPlaying ? BEAT_MS : 0)
  const working = [...workingAt(state)].map(
    ([slug, goal]) => nameOf(members, slug) + (goal ? ` (${goal})` : ''),
  )
  return (
    <>
      <p className="world-note">{summaryOf(day)}</p>
      <div className="world-line">
        <Button size="small" look="primary" onClick={() => replay.togglePlaying(day)}>
          {state.isPlaying ? 'Pause' : 'Play'}
        </Button>
        <input
          type="range"
          aria-label="Replay time"
          aria-valuetext={written(state.time)}
          min={day.from}
          max={day.to}
          step={MINUTE_MS}
          value={state.time}
          onChange={({ target }) => replay.seek(target.valueAsNumber)}
        />
        <time>{written(state.time)}</time>
      </div>
      <p>
        {working.length > 0
          ? `Working at this moment: ${working.join(', ')}`
          : 'Nobody was working at this moment.'}
      </p>
    </>
  )
}

const summaryOf = ({ from, to, runs, capped }: ReplayDay) =>
  [
    `${written(from)} to ${written(to)}`,
    `${pluralize(runs.length, 'run')} by ${pluralize(new Set(runs.map(({ slug }) => slug)).size, 'teammate')}`,
    `${runs.filter(({ changed }) => changed).length} changed something`,
    ...(capped ? ['showing the latest 300'] : []),
  ].join(' · ')
