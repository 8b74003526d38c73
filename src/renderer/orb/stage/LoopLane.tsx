/** The switch of the team's loop, and the loops' latest work. */
import { useEffect, useRef, useState } from 'react'
import type { OrbLoopFeedRow } from '../../../types'
import { useWorkbench } from '../../frame'
import { confirmAutonomy } from '../../security/confirmAutonomy'
import { usePoll, useStableCallback } from '../../ui'
import { relativeAgo } from './model/labels'
import { toggleTeamLoop } from './model/toggleTeamLoop'
import { useAction } from './useAction'

const POLL_MS = 15_000

export function LoopLane({ projectPath }: { projectPath: string }) {
  const { loop, isWorking, error, toggle } = useTeamLoop(projectPath)
  const isOn = loop?.running === true && !loop.paused
  return (
    <section className="orb-stage-loop" aria-label="Team loop">
      <header>
        <button
          type="button"
          role="switch"
          aria-checked={isOn}
          aria-disabled={isWorking}
          disabled={!loop}
          onClick={toggle}
        >
          team loop
        </button>
        {loop && <span>{isWorking ? 'switching…' : loop.paused ? 'paused' : isOn ? 'on' : 'off'}</span>}
      </header>
      {loop?.rows.length === 0 && <p>No loop work yet. Switch it on and the team keeps going by itself.</p>}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: from there the keyboard scrolls it */}
      <ol tabIndex={0}>
        {loop?.rows.map(({ id, actor, did, saw, ok, at, proof }) => (
          <li key={id} title={`${did}\n${saw}\n${proof}`} data-failed={ok === false || undefined}>
            <b>{actor}</b>
            <span>{ok === false && !did.includes('failed') ? `failed · ${did}` : did}</span>
            <time>{relativeAgo(at)}</time>
          </li>
        ))}
      </ol>
      {error && <p role="alert">{error}</p>}
    </section>
  )
}

function useTeamLoop(projectPath: string) {
  const { bridge } = useWorkbench()
  const [loop, setLoop] = useState<{ paused: boolean; running: boolean; rows: OrbLoopFeedRow[] }>()
  const [reading, switching] = [useAction(), useAction()]
  const reads = useRef(0)

  const read = useStableCallback(() =>
    reading.run(async () => {
      const attempt = ++reads.current
      const [{ rows, paused = false, error }, { running }] = await Promise.all([
        bridge.getOrbLoopFeed(projectPath),
        bridge.getTeamHubLoopDurationStatus(projectPath),
      ])
      if (attempt === reads.current) setLoop({ rows, paused, running: running === true })
      return error
    }),
  )
  useEffect(() => void read(), [read])
  usePoll(read, POLL_MS)

  async function start(): Promise<void> {
    const confirmAutonomyPolicy = await confirmAutonomy(bridge, 'team-hub-loop-execute')
    insist(
      await bridge.startTeamHubLoopDuration({
        projectPath,
        confirmAutonomyPolicy,
        execute: true,
        mode: 'infinity',
      }),
    )
  }

  function toggle(): void {
    if (!loop || switching.isWorking) return
    void switching.run(async () => {
      const { error } = await toggleTeamLoop({
        paused: loop.paused,
        running: loop.running,
        resume: () =>
          bridge.setTeamHubLoopControl({
            projectPath,
            action: 'resume',
            actor: 'human',
            reason: 'Resumed from the orb.',
          }),
        start,
        stop: () => bridge.stopTeamHubLoopDuration(projectPath).then(insist),
      }).finally(read)
      return error
    })
  }

  return { loop, isWorking: switching.isWorking, error: switching.error ?? reading.error, toggle }
}

function insist({ ok, error }: { ok: boolean; error?: string }): void {
  if (!ok) throw new Error(error || 'The loop did not switch.')
}
