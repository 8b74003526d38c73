/** How a member's loop runs, whatever a page has asked for, and the tool's words for that. */
import type { MissionRunOptions } from '../../../types'
import { recordOf } from '../../base/json/fields'
import { missionCadenceSeconds, missionRunNumber, missionRunOptions } from '../../tasks/missions/runOptions'

export type MemberLoopOptions = ReturnType<typeof memberLoopOptions>

export function memberLoopOptions(raw: unknown) {
  const asked = recordOf(raw)
  const limits = missionRunOptions(asked)
  const interval = asked.intervalSeconds ?? asked.interval ?? missionCadenceSeconds(limits.cadence) ?? 0
  // Checked when the member's engine is resolved.
  const { agent, model } = asked as MissionRunOptions
  return {
    ...limits,
    minutes: missionRunNumber(asked.minutes ?? Math.ceil(limits.maxWallSeconds / 60), 15, 1, 1440),
    intervalSeconds: missionRunNumber(interval, 60, 0, 3600),
    alive: asked.alive !== false,
    execute: asked.execute !== false,
    agent,
    model,
  }
}

/** Such a loop starts no engine. */
export const onlyDecides = ({ alive, execute }: MemberLoopOptions): boolean => !alive && !execute

/** A loop that is alive works; any other only decides. Each piece of work may last until the next wake. */
export function memberLoopArguments(slug: string, options: MemberLoopOptions): string[] {
  const { alive, minutes, intervalSeconds } = options
  const pace = ['--minutes', String(minutes), '--interval', String(intervalSeconds), '--json']
  if (!alive) return ['member', 'loop', slug, ...pace]
  const wallSeconds = missionRunNumber(intervalSeconds || 900, 900, 60, 1800)
  const work = ['--execute', '--confirm-autonomy-policy', '--operate-max-wall', String(wallSeconds)]
  return ['member', 'alive', slug, ...pace, ...work]
}
