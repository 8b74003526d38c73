import { useId, useState } from 'react'
import { MINUTE_MS } from '../../../lib/base/durations'
import type { ProjectMemberAlwaysOnState } from '../../../types'
import { usePoll } from '../../ui'
import { Dot } from '../board/marks'
import { HUB_POLL_MS } from '../state/signals'

const HEARTBEATS = {
  live: { label: 'Live', tone: 'success' },
  stale: { label: 'Stale', tone: 'accent' },
  off: { label: 'Off', tone: 'dim' },
} as const

interface KeepWorkingSwitchProps {
  actorId: string
  member: string
  alwaysOn?: ProjectMemberAlwaysOnState | null
  busy: boolean
  /** Why it can't be turned on. */
  blockedLine?: string
  onChange(on: boolean): void
}

export function KeepWorkingSwitch({
  actorId,
  member,
  alwaysOn,
  busy,
  blockedLine,
  onChange,
}: KeepWorkingSwitchProps) {
  const whyId = useId()
  const on = alwaysOn?.on === true
  const isBlocked = !on && Boolean(blockedLine)
  const [heartbeatNow, setHeartbeatNow] = useState(Date.now)
  usePoll(() => setHeartbeatNow(Date.now()), on ? HUB_POLL_MS : 0)
  const heartbeat = heartbeatOf(alwaysOn, heartbeatNow)
  const { label, tone } = HEARTBEATS[heartbeat]
  const lasting = alwaysOn?.agentInstalled ? 'keeps going after you quit Nuvro' : 'runs while Nuvro is open'
  return (
    <span className="team-hub-keep">
      <button
        type="button"
        role="switch"
        aria-checked={on}
        aria-describedby={isBlocked ? whyId : undefined}
        disabled={busy || isBlocked}
        title={
          on
            ? `Stop ${member}'s continuous work — ${lasting}`
            : isBlocked
              ? undefined
              : `Keep ${member} working`
        }
        data-team-hub-member-always-on={on ? 'on' : 'off'}
        data-team-hub-member-id={actorId}
        data-team-hub-member-agent-installed={String(alwaysOn?.agentInstalled === true)}
        onClick={() => onChange(!on)}
      >
        {busy ? 'Saving' : 'Keep working'}
      </button>
      <small
        data-team-hub-member-heartbeat={heartbeat}
        title={alwaysOn?.lastTickAt ? `Last check ${alwaysOn.lastTickAt}` : 'No activity yet'}
      >
        {on && <Dot tone={tone} pulses={heartbeat === 'live'} />}
        {label}
      </small>
      {isBlocked && (
        <small id={whyId} data-team-hub-member-keep-working-why="true">
          {blockedLine}
        </small>
      )}
    </span>
  )
}

/** Stale once two checks in a row have been missed. */
function heartbeatOf(state: KeepWorkingSwitchProps['alwaysOn'], now: number): keyof typeof HEARTBEATS {
  if (!state?.on) return 'off'
  const silence = now - Date.parse(state.lastTickAt ?? state.enabledAt ?? '')
  return state.running || silence <= (2 * state.intervalMinutes + 1) * MINUTE_MS ? 'live' : 'stale'
}
