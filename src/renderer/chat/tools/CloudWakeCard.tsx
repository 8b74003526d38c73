import type { CloudWakeState } from '../../../types'
import { Button, LoadingScene } from '../../ui'
import './cloudWake.css'
import { useEffect, useState } from 'react'

const TICK_MS = 250
/** From here on the computer is rather answering than starting. */
const RELAY_PERCENT = 45

/** A computer in the cloud is starting for this chat. */
export function CloudWakeCard({ wake: { startedAt, expectedMs, name } }: { wake: CloudWakeState }) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const clock = setInterval(() => setNow(Date.now()), TICK_MS)
    return () => clearInterval(clock)
  }, [])
  const percent = Math.round(wakeProgress(now - startedAt, expectedMs) * 100)
  const title = name ? `Waking ${name}` : 'Waking the cloud computer'
  return (
    <div className="chat-cloud-wake" data-cloud-wake="true">
      <LoadingScene
        compact
        title={title}
        stage={percent >= RELAY_PERCENT ? 'relay' : 'studio'}
        startedAt={startedAt}
      />
      <div
        className="chat-cloud-wake-bar"
        role="progressbar"
        aria-label={title}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
      >
        <div style={{ width: `${percent}%` }} />
      </div>
      <Button size="small" onClick={() => window.dispatchEvent(new Event('tarquen:open-orb'))}>
        Open Orb
      </Button>
    </div>
  )
}

/** Reaches 90 percent when the start takes as long as expected, and then creeps on, so that it never stands still. */
const wakeProgress = (elapsed: number, expectedMs: number): number =>
  1 - 10 ** (-Math.max(0, elapsed) / Math.max(1, expectedMs))
