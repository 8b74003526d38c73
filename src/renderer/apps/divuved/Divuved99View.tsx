import { ChartNoAxesColumn, CircleAlert, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { SessionPlan } from '../../../lib/apps/divuved/lengths'
import { formatHealth, sessionName } from '../../../lib/apps/divuved/wording'
import { useWorkbench } from '../../frame'
import { Button, EmptyState, IconButton, KeyCap, usePoll } from '../../ui'
import { machine } from '../../ui/machine'
import { Warning } from '../useRequest'
import { Doors } from './Doors'
import './divuved.css'
import { createDivuvedScreen, type Snapshot } from './divuvedScreen'
import { RunningSession } from './RunningSession'
import { Today, Week } from './Tallies'
import { takeLostFocus } from './takeLostFocus'

export function Divuved99View() {
  const { bridge } = useWorkbench()
  const [{ state, poll, write, openDoor }] = useState(() => createDivuvedScreen(bridge.divuved99))
  const { snapshot, pollError, writeError, isWriting, door, finish } = useStore(state)
  const [showsWeek, setShowsWeek] = useState(true)
  const start = ({ kind, minutes }: SessionPlan) => write({ op: 'start', kind, minutes })

  useEffect(() => void poll(), [poll])
  usePoll(() => poll(), 1000)

  if (!snapshot && pollError)
    return (
      <EmptyState isFailure icon={<CircleAlert />} title="Your sessions can't be read">
        {pollError}
      </EmptyState>
    )

  const current = snapshot?.state.current
  return (
    <section className="apps-page apps-99" aria-label="Divuved 99" data-narrow="" data-divuved="">
      <header>
        <Today totals={snapshot?.state.today} />
        <IconButton
          label="Show the week"
          icon={<ChartNoAxesColumn />}
          pressed={showsWeek}
          onClick={() => setShowsWeek(!showsWeek)}
        />
      </header>
      <div className="apps-99-middle">
        {current ? (
          <RunningSession key={current.id} session={current} arrivedAt={snapshot.arrivedAt} write={write} />
        ) : (
          <Doors
            open={door}
            acceptsStart={Boolean(snapshot) && !isWriting}
            onOpen={openDoor}
            onStart={start}
          />
        )}
        {finish && (
          <div className="apps-99-finish">
            <p role="status">
              {sessionName(finish)} {finish.isDone ? 'done. Nice.' : 'ended early.'}
            </p>
            <Button onClick={() => start(finish)}>Again</Button>
            <Button ref={takeLostFocus} look="quiet" onClick={() => openDoor(null)}>
              Close
            </Button>
          </div>
        )}
        <Warning>{writeError || pollError}</Warning>
      </div>
      {snapshot && showsWeek && <Week days={snapshot.week} />}
      {snapshot && <Footer snapshot={snapshot} onSync={() => poll('sync')} />}
    </section>
  )
}

const Footer = ({ snapshot: { state, sync }, onSync }: { snapshot: Snapshot; onSync(): void }) => (
  <footer className="apps-99-footer">
    <p>{formatHealth(state.health, { isLong: true })}</p>
    <div data-divuved-sync="">
      {sync.message}
      <Button
        look="quiet"
        size="small"
        icon={<RefreshCw />}
        disabled={!sync.enabled}
        busy={sync.running}
        busyLabel="Syncing…"
        onClick={onSync}
      >
        Sync now
      </Button>
    </div>
    {machine.platform === 'darwin' ? (
      <div>
        <KeyCap>⌥⌘9</KeyCap> opens this from anywhere
      </div>
    ) : (
      !state.current && (
        <div>
          <KeyCap>Enter</KeyCap> chooses, <KeyCap>Esc</KeyCap> goes back
        </div>
      )
    )}
  </footer>
)
