/** The current positions of people and things in the village, and what a press or a key does to them. */
import {
  distance,
  FEATURE_SPOTS,
  HALLS,
  type Point,
  TASK_SPOTS,
  TEAMMATE_SPOTS,
  WORK_BOARD,
} from '../../../lib/world/scene/village'
import type { WorldMember } from '../../../types'
import { FEATURES_PER_PAGE } from '../model/featurePlaces'
import { ready } from '../model/freshness'
import { workingAt } from '../model/replay'
import { MEMBERS_PER_PAGE, membersOf } from '../model/team'
import type { Visit } from '../model/visit'
import { claimedPlaces } from '../model/workBoard'

export type Stage = ReturnType<typeof stageOf>
type Standing = { member: WorldMember; point: Point }

export function stageOf({ team, features, work, replay, talk }: Visit) {
  const { page, campaigns, selected, working, roster } = team.state.getState()
  const garden = features.state.getState()
  const past = replay.state.getState()
  return {
    selected,
    speaking: talk.state.getState().inFlight?.slug,
    working: past.day ? workingAt(past) : working,
    teammates: standAt(TEAMMATE_SPOTS, membersOf({ roster }).slice(page * MEMBERS_PER_PAGE)),
    halls: standAt(HALLS, campaigns),
    beds: standAt(FEATURE_SPOTS, ready(garden.places)?.features.slice(garden.page * FEATURES_PER_PAGE) ?? []),
    tasks: standAt(TASK_SPOTS, claimedPlaces(work.state.getState())),
    hasWork: work.state.getState().snapshot.status === 'ready',
  }
}

/** What a press at this point does. Undefined on bare ground. */
export function actionAt(
  point: Point,
  visit: Visit,
  stage: Stage,
  figures: readonly Standing[],
): (() => void) | undefined {
  const isOver = ({ spot }: { spot: Point }, aside: number, above: number, below: number) =>
    Math.abs(point.x - spot.x) <= aside && point.y >= spot.y - above && point.y <= spot.y + below
  // Measured from the figure's middle, so that pressing its head works too.
  const figure = nearest(figures, { x: point.x, y: point.y + 30 }, 60)
  if (figure) return () => visit.meet(figure.member)
  const hall = stage.halls.find(place => isOver(place, 70, 120, 10))
  if (hall) return () => visit.around.show({ kind: 'hall', id: hall.item.id })
  if (stage.hasWork && isOver({ spot: WORK_BOARD }, 50, 65, 65)) return visit.work.open
  const bed = stage.beds.find(place => isOver(place, 24, 22, 22))
  if (bed) return () => visit.features.open(bed.item)
  const task = stage.tasks.find(place => isOver(place, 48, 28, 8))
  return task && (() => visit.work.select(task.item))
}

/** What the action key does at the avatar's position. */
export function actionNear(
  avatar: Point,
  visit: Visit,
  stage: Stage,
  figures: readonly Standing[],
): (() => void) | undefined {
  if (stage.hasWork && distance(avatar, WORK_BOARD) <= 120) return visit.work.open
  const figure = nearest(figures, avatar, 150)
  return figure && (() => visit.meet(figure.member))
}

/** The nearest figure, as several benches may be within reach. */
const nearest = (figures: readonly Standing[], to: Point, reach: number) =>
  figures
    .filter(({ point }) => distance(point, to) <= reach)
    .sort((a, b) => distance(a.point, to) - distance(b.point, to))[0]

const standAt = <Item>(spots: readonly Point[], items: readonly Item[]) =>
  items.slice(0, spots.length).map((item, at) => ({ item, spot: spots[at]! }))
