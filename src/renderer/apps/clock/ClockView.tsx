import { CircleAlert } from 'lucide-react'
import { Tabs } from 'radix-ui'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { nextDeadline } from '../../../lib/apps/clock/clockState'
import { useWorkbench } from '../../frame'
import { Button, EmptyState, SectionLoading, usePoll } from '../../ui'
import { Warning } from '../useRequest'
import './clock.css'
import { createClockScreen } from './clockScreen'
import { Alarms, Pomodoro, Timers } from './tabs'

const TABS = Object.entries({ Alarms, Timers, Pomodoro })
/** Shows changes that were made in other windows. */
const REFRESH_MS = 5000

export function ClockView() {
  const { bridge } = useWorkbench()
  const [{ state, run, refresh, clearOutcome }] = useState(() => createClockScreen(bridge.clock))
  const { clock, isBusy, error, notice, undo } = useStore(state)

  useEffect(() => void run({ op: 'read' }), [run])
  usePoll(refresh, REFRESH_MS)
  useEffect(() => {
    const dueInMs = ((clock && nextDeadline(clock)) ?? Infinity) - Date.now()
    if (dueInMs > REFRESH_MS) return
    const timer = setTimeout(refresh, Math.max(dueInMs, 250))
    return () => clearTimeout(timer)
  }, [clock, refresh])

  const outcome = (
    <div className="apps-clock-outcome">
      <Warning>{error}</Warning>
      <p role="status">
        {notice}
        {undo && (
          <>
            {' '}
            <Button size="small" onClick={() => run(undo)}>
              Undo
            </Button>
          </>
        )}
      </p>
    </div>
  )
  const retry = <Button onClick={() => run({ op: 'read' })}>Try again</Button>

  return (
    <Tabs.Root
      defaultValue="Alarms"
      onValueChange={clearOutcome}
      className="apps-page apps-clock"
      data-narrow=""
      data-clock=""
    >
      <Tabs.List className="apps-clock-tabs" aria-label="Clock">
        {TABS.map(([name]) => (
          <Tabs.Trigger key={name} value={name} disabled={!clock}>
            {name}
          </Tabs.Trigger>
        ))}
      </Tabs.List>
      {clock ? (
        TABS.map(([name, Tab]) => (
          <Tabs.Content key={name} value={name} tabIndex={-1} className="apps-clock-tab">
            <Tab clock={clock} isBusy={isBusy} run={run} outcome={outcome} />
          </Tabs.Content>
        ))
      ) : error ? (
        <EmptyState isFailure icon={<CircleAlert />} title={error} action={retry} />
      ) : (
        <SectionLoading />
      )}
    </Tabs.Root>
  )
}
