import { expect, test } from 'vitest'
import { layoutVillageRings } from '../view/villageRings'
import { scanPictureExits } from './border'
import { readWorldProgress } from './progress'
import { createDraws } from './random'
import { BENCHES, FEATURE_SPOTS, START, TEAMMATE_SPOTS } from './village'
import { findWalkRoute, stepWalker } from './walking'

test('draws stay exact beyond 53 bits', () => {
  const draw = createDraws(0)
  expect([draw(), draw(), draw(), draw()]).toEqual([1013904223, 1196435762, 3519870697, 2868466484])
})

test('routes cross where areas touch, and every place of the village can be reached', () => {
  const areas = [0, 10].map(left => ({ left, right: left + 10, top: 0, bottom: 10 }))
  expect(findWalkRoute({ x: 1, y: 1 }, { x: 19, y: 1 }, areas)).toEqual([
    { x: 10, y: 5 },
    { x: 19, y: 1 },
  ])
  expect(findWalkRoute({ x: 1, y: 1 }, { x: 21, y: 1 }, areas)).toEqual([])
  for (const place of [...TEAMMATE_SPOTS, ...BENCHES, ...FEATURE_SPOTS])
    expect(findWalkRoute(START, place).at(-1)).toEqual(place)
})

test('a long frame is a short step, unless the walker is placed at once', () => {
  const walker = { point: START, destination: '', route: [] }
  const place = { ...START, y: START.y + 100 }
  expect(stepWalker(walker, 'south', place, 1).point).toEqual({ ...START, y: START.y + 15 })
  expect(stepWalker(walker, 'south', place, 1, true)).toMatchObject({ point: place, route: [] })
})

test.each([
  ['#######', [{ edge: 'top', start: 64, end: 120 }]],
  ['######', []],
  ['##....#', [{ edge: 'top', start: 64, end: 120 }]],
  ['##.....#', []],
])('a road like %s at the top edge', (road, exits) => {
  const data = new Uint8Array(4 * 200 * 200)
  for (let y = 0; y < 40; y++)
    for (const [at, mark] of [...road].entries())
      if (mark === '#') data.set([150, 150, 150], 4 * (y * 200 + 64 + 8 * at))
  expect(scanPictureExits({ data, width: 200, height: 200 })).toEqual(exits)
})

test('stored progress is cleaned, or begun anew', () => {
  const stored = { x: 1, y: 2, explored: ['3,-4', '3, 4', '3,-4'], met: ['ada', 'Ada'], conversations: 1 }
  expect(readWorldProgress(JSON.stringify(stored))).toEqual({
    ...stored,
    explored: ['3,-4'],
    met: ['ada'],
    discoveries: [],
  })
  expect(readWorldProgress(JSON.stringify({ ...stored, conversations: 2.5 }))).toMatchObject({
    ...START,
    met: [],
  })
})

test('the ninth other village opens the second ring', () => {
  const villages = [...'0123456789'].map(id => ({ id, name: id, members: 0, working: [], reachable: true }))
  const places = layoutVillageRings(villages, '4').map(({ village, x, y }) => [
    village.id,
    Math.round(x),
    Math.round(y),
  ])
  expect([places[0], places[1], places[9]]).toEqual([
    ['4', 450, 250],
    ['0', 450, 158],
    ['9', 567, 93],
  ])
})
