/** Counts today's real work of the members, and what the person accepted by hand. */
import type { GmFeedItem, TeamScoreboard } from '../../../types'
import { type Fields, firstText, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { count, groupBy, sortedBy } from '../../base/lists'
import { localDayKey } from '../../base/text/localDay'
import { MEMBER_FEED_EVENT_SCHEMA } from '../memberFeed'
import { type Ledgers, readLedgers, scanLedger } from './ledgers'

export const TEAM_SCOREBOARD_SCHEMA = 'nuvro.team_scoreboard.v1'

/** Accepts of one actor that follow each other faster than this are one action. */
const MACHINE_ACCEPT_GAP_MS = 5000
const AGENT_ACCEPT_ACTORS = [
  'agent',
  'nuvro',
  'auto-accept-certified',
  'claude',
  'codex',
  'codex-review',
  'testhuman',
]

/** Only these come from a worker's run: the others are plans, gates and notes. */
const TICK_KINDS: readonly unknown[] = ['result', 'failed', 'ask']

export interface DayOptions {
  now?: number
  /** By default the machine's. */
  timeZone?: string
}

export type Tick = Fields & { kind: GmFeedItem['kind'] }

/** Rejects when a file exists but can't be read. */
export const readTeamScoreboard = async (root: string, options: DayOptions = {}): Promise<TeamScoreboard> =>
  computeTeamScoreboard({ ...(await readLedgers(root)), ...options })

export function computeTeamScoreboard(input: Ledgers & DayOptions): TeamScoreboard {
  const { now = Date.now(), timeZone } = input
  const day = localDayKey(now, timeZone)
  const [feed, episodes] = [scanLedger(input.feedText), scanLedger(input.episodeText)]
  const ticks = ticksOfDay(feed.entries, day, timeZone)
  const members = [...groupBy(ticks, memberOfTick)].map(([member, own]) => ({ member, ...countsOf(own) }))
  return {
    schema: TEAM_SCOREBOARD_SCHEMA,
    day,
    generatedAt: new Date(now).toISOString(),
    ...countsOf(ticks),
    accepted: count(acceptTimes(episodes.entries), time => localDayKey(time, timeZone) === day),
    scanCapped: feed.capped || episodes.capped,
    members: sortedBy(members, member => -member.ticks),
  }
}

export const ticksOfDay = (events: Fields[], day: string, timeZone?: string): Tick[] =>
  events.filter(
    (event): event is Tick =>
      event.schema === MEMBER_FEED_EVENT_SCHEMA &&
      event.status !== 'live_proof' &&
      event.live_proof !== true &&
      TICK_KINDS.includes(event.kind) &&
      localDayKey(textOf(event.created_at), timeZone) === day,
  )

export const memberOfTick = (tick: Tick): string => firstText(tick, ['member', 'actor']) || 'unknown'

const countsOf = (ticks: Tick[]) => ({
  ticks: ticks.length,
  completed: count(ticks, ({ kind }) => kind === 'result'),
  failed: count(ticks, ({ kind }) => kind === 'failed'),
})

/** When people accepted work, on any day. A burst counts once. */
function acceptTimes(episodes: Fields[]): number[] {
  const accepts = episodes
    .filter(({ schema, rl }) => schema === 'nuvro.task_episode.v1' && recordOf(rl).label === 'accepted')
    .map(({ action, created_at }) => ({
      actor: trimmedTextOf(recordOf(action).actor).toLowerCase(),
      time: Date.parse(textOf(created_at)),
    }))
    .filter(({ actor, time }) => actor && !AGENT_ACCEPT_ACTORS.includes(actor) && !Number.isNaN(time))
  return [...groupBy(accepts, ({ actor }) => actor).values()].flatMap(own =>
    own
      .map(({ time }) => time)
      .sort((one, other) => one - other)
      .filter((time, index, times) => time - (times[index - 1] ?? -Infinity) >= MACHINE_ACCEPT_GAP_MS),
  )
}
