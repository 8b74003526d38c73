/**
 * The lab as rectangles on a grid of 320 by 200: the cross-section of a house at night, with three rooms on each floor.
 */
import { hasFailed, isRunning } from '../../../../lib/apps/zeroDizevudi/words'
import type { CampaignMission } from '../../../../types'
import type { LabScene, Room } from './labScene'

export type Pixels = [x: number, y: number, width: number, height: number, colour: string]

/** The picture's colours, the same in both themes. */
const SKY = '#171a2e'
const DARK = '#232033'
const BEAM = '#3b2c2c'
const WOOD = '#96613a'
const FLOOR = '#6e4630'
const PAPER = '#f6ecd4'
const STEEL = '#8d97a8'
const GLASS = '#cfe6e6'
const BOARD = '#2c4a40'
const GREEN = '#63c281'
const RED = '#dd6b5c'
const GOLD = '#f5c04e'
const TEAL = '#4fc3c7'
const COATS = ['#e8863a', '#5b8fe0', '#b58af0', GREEN]
const SKINS = ['#f0c49c', '#a8704a', '#dca678', '#7d5136']

const ROOM_SIZE = { width: 96, height: 76 }

/** In the order of the research: first the ground floor, then the upper one. */
export const ROOMS: Record<Room, { name: string; x: number; y: number; wall: string }> = {
  entry: { name: 'Question', x: 12, y: 110, wall: '#d9b988' },
  hyp: { name: 'Hypothesis', x: 112, y: 110, wall: '#cdbf94' },
  exp: { name: 'Experiment', x: 212, y: 110, wall: '#9dbcb4' },
  note: { name: 'Notebook', x: 12, y: 30, wall: '#cfa98c' },
  res: { name: 'Results', x: 112, y: 30, wall: '#a5b2cc' },
  con: { name: 'Conclusion', x: 212, y: 30, wall: '#e0c47e' },
}

const times = (count: number, draw: (at: number) => Pixels[]): Pixels[] =>
  Array.from({ length: count }, (_, at) => draw(at)).flat()

const moved = (x: number, y: number, pixels: Pixels[]): Pixels[] =>
  pixels.map(([left, top, ...rest]) => [x + left, y + top, ...rest])

/** One letter per pixel; letters without a colour are transparent. */
const sprite = (x: number, y: number, rows: string, colours: Record<string, string>, size = 1): Pixels[] =>
  rows
    .split(' ')
    .flatMap((row, down) =>
      [...row.matchAll(/(\w)\1*/g)].flatMap(({ 0: run, 1: letter = '', index }): Pixels[] =>
        colours[letter]
          ? [[x + index * size, y + down * size, run.length * size, size, colours[letter]]]
          : [],
      ),
    )

const table = (x: number, width: number): Pixels[] => [
  [x, 50, width, 3, WOOD],
  [x + 2, 53, 2, 15, FLOOR],
  [x + width - 4, 53, 2, 15, FLOOR],
]

const plant = (x: number) =>
  sprite(x, 52, '..g.. g.g.g .ggg. g.g.g .ggg. ppppp .ppp. .ppp.', { g: '#3f8f5a', p: '#b5573a' }, 2)

const nightWindow = (x: number): Pixels[] => [
  [x, 18, 22, 22, WOOD],
  [x + 2, 20, 18, 18, SKY],
  [x + 10, 20, 2, 18, WOOD],
  [x + 2, 28, 18, 2, WOOD],
  [x + 5, 23, 1, 1, PAPER],
  [x + 16, 33, 1, 1, PAPER],
]

function flask(x: number, mission: CampaignMission | undefined): Pixels[] {
  const shape = '.ggg. ..g.. ..g.. .glg. glllg lllll'
  if (!mission) return sprite(x, 38, shape, { g: GLASS, l: GLASS }, 2)
  const ended = mission.outcome === 'kept' ? GREEN : hasFailed(mission) ? RED : STEEL
  const bubbles = isRunning(mission) ? sprite(x + 2, 30, '..b b.. .b.', { b: PAPER }, 2) : []
  return [...sprite(x, 38, shape, { g: PAPER, l: isRunning(mission) ? GOLD : ended }, 2), ...bubbles]
}

/** Each room's furniture, relative to the room's corner. The floor is at 68. */
const FURNITURE: Record<Room, (scene: LabScene) => Pixels[]> = {
  entry: () => [
    [8, 28, 22, 40, FLOOR],
    [10, 30, 18, 38, WOOD],
    [13, 34, 12, 10, SKY],
    [24, 50, 2, 2, GOLD],
    [42, 20, 24, 24, WOOD],
    [44, 22, 20, 20, PAPER],
    ...sprite(49, 25, '.qqq. q...q ....q ...q. ..q.. ..... ..q..', { q: '#c2571c' }, 2),
    ...plant(78),
  ],
  hyp: ({ bet }) => [
    [14, 16, 68, 28, WOOD],
    [16, 18, 64, 24, BOARD],
    [20, 44, 6, 1, PAPER],
    ...(bet
      ? [
          ...sprite(21, 22, '.yyy. yyyyy yyyyy yyyyy .yyy. .sss. ..s..', { y: GOLD, s: STEEL }, 2),
          ...times(3, at => [[37, 24 + at * 5, 37 - at * 9, 1, PAPER]]),
        ]
      : times(3, at => [[42 + at * 5, 30, 2, 2, STEEL]])),
    ...plant(3),
  ],
  exp: ({ benches }) => [
    [52, 24, 36, 2, WOOD],
    ...times(5, at => [[55 + at * 7, 18 + (at % 2), 3, 6 - (at % 2), [TEAL, RED, PAPER][at % 3]!]]),
    ...times(3, at => [...table(6 + at * 29, 26), ...flask(14 + at * 29, benches[at])]),
  ],
  note: ({ pages }) => [
    [6, 20, 24, 48, FLOOR],
    ...times(3, shelf => [
      [8, 22 + shelf * 15, 20, 13, BEAM],
      ...times(5, at => [
        [9 + at * 4, 25 + shelf * 15 + (at % 2), 3, 10 - (at % 2), COATS[(at + shelf) % 4]!],
      ]),
    ]),
    [38, 17, 52, 24, WOOD],
    [40, 19, 48, 20, '#b98a5a'],
    ...times(Math.min(pages, 12), at =>
      moved(43 + (at % 6) * 7, 21 + Math.floor(at / 6) * 9, [
        [0, 0, 6, 7, PAPER],
        [2, 0, 2, 1, RED],
      ]),
    ),
    ...table(42, 44),
    ...sprite(56, 46, 'ppp.ppp bbbbbbb', { p: PAPER, b: RED }, 2),
  ],
  res: ({ score, judge }) => {
    const bars = Math.min(score?.total ?? 0, 12)
    const passing = score?.total ? Math.round((score.pass / score.total) * bars) : 0
    const width = Math.floor(48 / Math.max(bars, 4))
    return [
      [12, 16, 58, 28, STEEL],
      [14, 18, 54, 24, SKY],
      ...times(bars, at => [
        at < passing ? [18 + at * width, 23, width - 2, 16, GREEN] : [18 + at * width, 36, width - 2, 3, RED],
      ]),
      [39, 44, 4, 6, STEEL],
      ...table(12, 58),
      [77, 28, 12, 22, DARK],
      [80, 31, 6, 6, judge === false ? RED : BEAM],
      [80, 41, 6, 6, judge ? GREEN : BEAM],
      [82, 50, 2, 18, STEEL],
    ]
  },
  con: ({ trophy }) => [
    ...nightWindow(8),
    ...times(6, at => sprite(38 + at * 9, 12, 'fff fff .f.', { f: COATS[at % 4]! }, 2)),
    [62, 46, 24, 3, PAPER],
    [65, 49, 18, 19, STEEL],
    ...(trophy
      ? sprite(
          65,
          30,
          'ggggggggg g.gwggg.g .ggwgggg. ..ggggg.. ...ggg... ....g.... ...ggg... ..ddddd..',
          { g: '#e09a1a', w: PAPER, d: FLOOR },
          2,
        )
      : []),
  ],
}

const PERSON = '.hhh. hhhhh .sss. .sss. ccwcc ccwcc scwcs .ccc. .l.l. .l.l.'

function party({ party, lead, room }: LabScene): Pixels[] {
  const { x, y } = ROOMS[room]
  return party.flatMap((slug, at) => {
    const left = x + 32 + at * 13
    const person = sprite(
      left,
      y + 53,
      PERSON,
      { h: BEAM, s: SKINS[at]!, c: COATS[at]!, w: PAPER, l: DARK },
      2,
    )
    return slug === lead ? [...person, ...sprite(left + 2, y + 49, 'g.g ggg', { g: GOLD }, 2)] : person
  })
}

export function labPixels(scene: LabScene): Pixels[] {
  const { width, height } = ROOM_SIZE
  const rooms = Object.entries(ROOMS).flatMap(([id, { x, y, wall }]) => {
    const isLit = scene.lit[id as Room]
    return moved(x, y, [
      [0, 0, width, height, wall],
      [0, 56, width, 12, '#00000014'],
      [0, 68, width, 8, FLOOR],
      [0, 68, width, 1, BEAM],
      ...FURNITURE[id as Room](scene),
      ...sprite(74, 0, '...d... ...d... ...d... ...d... ..ddd.. .ddddd. ddddddd ..lll..', {
        d: BEAM,
        l: isLit ? '#fff8d8' : STEEL,
      }),
      [0, 0, width, height, isLit ? 'none' : `${SKY}d0`],
    ])
  })
  return [
    // Sky and ground extend beyond the picture, for wider frames.
    [-640, 0, 1600, 200, SKY],
    ...times(26, at => [[(at * at * 37 + at * 53) % 320, (at * 7) % 17, 1, 1, at % 3 ? STEEL : PAPER]]),
    ...sprite(22, 4, '..mmm. .mmm.. mmm... mmm... mmm... .mmm.m ..mmm.', { m: PAPER }),
    [262, 6, 10, 12, FLOOR],
    // Smoke shows that the work has gone through more than one round.
    ...(scene.loop ? sprite(266, 0, '....ss.ss .ss......', { s: STEEL }, 2) : []),
    ...times(4, at => [[28 - at * 8, 15 + at * 3, 264 + at * 16, 3, at % 2 ? '#7c3b34' : '#93463b']]),
    [8, 27, 304, 163, BEAM],
    [-640, 190, 1600, 10, '#1d2b26'],
    [-640, 190, 1600, 2, '#2f5a3e'],
    ...rooms,
    ...party(scene),
  ]
}

/** Above the working members: the orb, or a golden mark if they need the person. */
export function blinkPixels({ blink, room }: LabScene): Pixels[] {
  const { x, y } = ROOMS[room]
  if (blink === 'gold')
    return sprite(
      x + 32,
      y + 35,
      '.ggggggg. ggggdgggg ggggdgggg ggggdgggg ggggdgggg ggggggggg ggggdgggg .ggggggg. ...ggg... ....g....',
      { g: GOLD, d: BEAM },
    )
  return blink
    ? sprite(x + 33, y + 38, '..ooo.. .owooo. owooooo ooooooo ooooooo .ooooo. ..ooo..', { o: TEAL, w: PAPER })
    : []
}
