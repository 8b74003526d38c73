/** Where the teammates are: at home, at a bench on the square while they work, or a few steps down the street. */
import { hashOf } from '../../../lib/world/scene/random'
import { BENCHES, distance, type Point, START } from '../../../lib/world/scene/village'
import { stepWalker, type Walker } from '../../../lib/world/scene/walking'
import type { WorldMember } from '../../../types'
import type { Facing } from './art/figures'
import { facingOf } from './avatar'
import type { Frame } from './drawScene'
import type { Stage } from './stage'

/** In seconds: how often a teammate without work takes a few steps, and how long they stay away. */
const STROLL = { every: 48, lasts: 8 }
/** Teammates closer than this turn towards the avatar. */
const NOTICES_WITHIN = 150

export function createTeammates() {
  const walkers = new WeakMap<WorldMember, Walker>()

  /** `clock` stays at 0 if the person prefers less motion. Then everybody jumps to their place. */
  return ({ teammates, working, selected }: Stage, avatar: Point, seconds: number, clock: number) =>
    teammates.map(({ item: member, spot: home }, at): Frame['teammates'][number] => {
      const before = walkers.get(member) ?? { point: home, destination: 'home', route: [] }
      const isWorking = working.has(member.slug)
      const isStrolling = clock > 0 && (clock + hashOf(member.slug)) % STROLL.every < STROLL.lasts
      const stroll = { x: home.x + (home.x < START.x ? 80 : -80), y: home.y + 48 }
      const places = { home, bench: BENCHES[at]!, stroll, here: before.point }
      const idlePlace = member === selected ? 'here' : isStrolling ? 'stroll' : 'home'
      const key = isWorking ? 'bench' : idlePlace
      // The preference may change in the middle of a walk.
      const from = clock ? before : { ...before, destination: '' }
      const walker = stepWalker(from, key, places[key], seconds, !clock)
      walkers.set(member, walker)

      const { point, route } = walker
      const isWalking = route.length > 0
      const gaze = isWorking ? 'down' : gazeOf(member, point, avatar, clock)
      return { member, point, isWalking, facing: isWalking ? facingOf(before.point, point) : gaze }
    })
}

/** Looks at an avatar nearby, and otherwise now and then along the street. */
function gazeOf({ slug }: WorldMember, from: Point, avatar: Point, clock: number): Facing {
  if (distance(from, avatar) < NOTICES_WITHIN) return facingOf(from, avatar)
  return (['left', 'right'] as const)[hashOf(slug, Math.floor(clock / 3)) % 9] ?? 'down'
}
