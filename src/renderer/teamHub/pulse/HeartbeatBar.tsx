import { useMemo, useState } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import { usePoll } from '../../ui'
import type { Tone } from '../board/rowWords'
import { computeHeartbeatStats, type HeartbeatMember, type HeartbeatPost, LIVE_MS } from './heartbeat'
import './pulse.css'
import { count } from '../../../lib/base/lists'
import { formatPulseAge } from './pulseAge'

interface HeartbeatBarProps {
  feedPosts: readonly HeartbeatPost[]
  sortedRoster: readonly HeartbeatMember[]
  /** Of the business's cloud computer, where there is one. */
  computerStatus?: string
  lastFeedFetchAt?: number
}

/** At a glance: who works now, and what the day has brought. */
export function HeartbeatBar({
  feedPosts,
  sortedRoster,
  computerStatus,
  lastFeedFetchAt,
}: HeartbeatBarProps) {
  const stats = useMemo(() => computeHeartbeatStats(feedPosts, sortedRoster), [feedPosts, sortedRoster])
  const { workingNow, pulsesToday, completedToday, needsAttention, lastAgentPostIso: lastBeat } = stats
  const fetchAge = useFetchAge(lastFeedFetchAt)
  const agents = count(sortedRoster, ({ role }) => role === 'agent')
  const isLive = workingNow > 0 || Date.now() - Date.parse(lastBeat ?? '') < LIVE_MS
  const [quiet, since] = lastBeat
    ? ['Heartbeat', `last beat ${formatPulseAge(lastBeat).toLowerCase()}`]
    : agents === 0
      ? ['Roster empty', 'add an agent to start']
      : ['Idle', 'no activity yet today']
  return (
    <div
      className="team-hub-heartbeat"
      data-testid="heartbeat-bar"
      data-lit={pulsesToday + completedToday + workingNow > 0 || undefined}
    >
      <div className="team-hub-stack">
        <strong
          title={workingNow > 0 ? 'With a task in work' : undefined}
          data-tone={
            isLive ? 'success' : computerStatus === 'running' || pulsesToday > 0 ? 'accent' : 'muted'
          }
        >
          {workingNow > 0 ? `${workingNow} working` : quiet}
        </strong>
        <small>{since}</small>
      </div>
      <div className="team-hub-heartbeat-chart">
        <HeartbeatSpark buckets={stats.sparkBuckets} />
        {fetchAge && <small>read {fetchAge}</small>}
      </div>
      <dl>
        <HeartbeatStat label="Pulses · 24h" value={pulsesToday} />
        <HeartbeatStat label="Done · today" value={completedToday} tone="success" />
        <HeartbeatStat label="Attention" value={needsAttention} tone="danger" />
        <HeartbeatStat label="Roster" value={agents} trailing={`${workingNow} live`} />
      </dl>
    </div>
  )
}

function HeartbeatSpark({ buckets }: { buckets: number[] }) {
  const most = Math.max(1, ...buckets)
  const bars = buckets.map((actions, index) => ({ actions, hoursAgo: 23 - index }))
  return (
    <div className="team-hub-spark">
      {bars.map(({ actions, hoursAgo }) => (
        <i
          key={hoursAgo}
          title={`${pluralize(actions, 'action')} ${hoursAgo}h ago`}
          data-level={actions >= Math.max(2, 0.7 * most) ? 'strong' : actions > 0 ? 'light' : undefined}
          style={{ height: `${Math.max(8, Math.round((actions / most) * 100))}%` }}
        />
      ))}
    </div>
  )
}

/** `tone` and `trailing` need a value above zero. */
const HeartbeatStat = ({
  label,
  value,
  tone,
  trailing,
}: {
  label: string
  value: number
  tone?: Tone
  trailing?: string
}) => (
  <div>
    <dt>{label}</dt>
    <dd data-tone={value > 0 ? tone : undefined}>
      {value} {value > 0 && trailing && <small>{trailing}</small>}
    </dd>
  </div>
)

function useFetchAge(time?: number): string | undefined {
  const [, setNow] = useState(0)
  usePoll(() => setNow(Date.now()), time ? 30_000 : 0)
  if (!time) return undefined
  const seconds = Math.floor((Date.now() - time) / 1000)
  if (seconds < 60) return seconds < 10 ? 'just now' : `${seconds}s ago`
  return seconds < 3600 ? `${Math.floor(seconds / 60)}m ago` : `${Math.floor(seconds / 3600)}h ago`
}
