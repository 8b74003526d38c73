/** The plan of a village, in world units; y points down. Each place's point is where it touches the ground. */
export interface Point {
  x: number
  y: number
}

export interface Area {
  left: number
  right: number
  top: number
  bottom: number
}

export const WIDTH = 1536
export const HEIGHT = 1280

const area = (left: number, top: number, right: number, bottom: number): Area => ({
  left,
  right,
  top,
  bottom,
})
const row = (y: number, xs: number[]): Point[] => xs.map(x => ({ x, y }))

export const SQUARE = area(560, 440, 976, 700)
export const GARDEN = area(240, 790, 728, 984)
const WEST_GATE = area(0, 615, 200, 860)

export const STREETS: readonly Area[] = [
  area(0, 700, WIDTH, 790),
  area(728, 0, 808, HEIGHT),
  area(200, 300, 1336, 380),
  area(200, 300, 264, 790),
  area(1272, 300, 1336, 790),
  area(728, 944, 1480, 992),
  WEST_GATE,
]

export const WALK_AREAS: readonly Area[] = [...STREETS, SQUARE, GARDEN]

/** Each in front of a cottage. There are as many as members on a page of the roster. */
export const TEAMMATE_SPOTS = [...row(310, [620, 916, 460, 1076, 300, 1236]), ...row(710, [430, 1106])]
/** Where the teammate with the same index works. */
export const BENCHES = [...row(540, [690, 850, 604, 932]), ...row(650, [690, 850, 604, 932])]
export const HALLS = row(940, [920, 1080, 1240, 1400])
export const FEATURE_SPOTS = [...row(850, [660, 540, 420, 300]), ...row(936, [660, 540, 420, 300])]
export const TASK_SPOTS = [430, 480, 530].flatMap(y => row(y, [1060, 1190]))
export const WORK_BOARD: Point = { x: 900, y: 420 }
export const START: Point = { x: 768, y: 470 }

export const contains = ({ left, right, top, bottom }: Area, { x, y }: Point): boolean =>
  x >= left && x <= right && y >= top && y <= bottom

export const isInVillage = (point: Point): boolean => contains(area(0, 0, WIDTH, HEIGHT), point)
export const isOnWalkAreas = (point: Point): boolean => WALK_AREAS.some(walk => contains(walk, point))
export const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y)
