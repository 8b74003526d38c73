import { expect, test } from 'vitest'
import { cleanChatTabs } from './chatTabs'
import { gridFor, type Rectangle } from './grid'
import { keepsLayout } from './layoutFile'
import { clampToDisplay, newWindowBounds } from './placement'

const rect = (x: number, y: number, width: number, height: number): Rectangle => ({ x, y, width, height })
const laptop = rect(0, 25, 1512, 944)
const wide = rect(0, 25, 2560, 1415)
const quarters = [
  rect(0, 25, 756, 480),
  rect(756, 25, 756, 480),
  rect(0, 489, 756, 480),
  rect(756, 489, 756, 480),
]

test.each([
  ['the first on a laptop', laptop, [], rect(61, 63, 1391, 868)],
  ['the first on a wide display', wide, [], rect(560, 283, 1440, 900)],
  ['on a tiny display', rect(0, 0, 1024, 400), [], rect(32, 0, 960, 400)],
  ['the second, where it covers least', laptop, [rect(0, 25, 1000, 600)], quarters[3]],
  ['the first of equally good cells', wide, [rect(0, 25, 853, 708)], rect(853, 25, 854, 708)],
  ['two columns just below 2100', rect(0, 0, 2099, 1000), [rect(0, 0, 600, 480)], rect(1050, 0, 1049, 500)],
  ['a step from the newest in a full grid', laptop, quarters.toReversed(), rect(28, 53, 756, 480)],
  ['and another', laptop, [...quarters, rect(28, 53, 756, 480)], rect(56, 81, 756, 480)],
  ['back at the corner before it would leave the area', laptop, quarters, rect(28, 53, 756, 480)],
])('a new window opens: %s', (_, area, open, bounds) => {
  expect(newWindowBounds(area, open)).toEqual(bounds)
})

test.each([
  [1, 2560, 1, 1],
  [2, 1512, 2, 1],
  [5, 1512, 2, 3],
  [3, 2100, 3, 2],
  [7, 2560, 3, 3],
  [10, 2560, 4, 3],
])('%i windows on %i px are tiled %i by %i', (count, width, columns, rows) => {
  expect(gridFor(count, width)).toEqual({ columns, rows })
})

test('a window whose display is gone comes back on one that is there', () => {
  const screen = { getDisplayMatching: () => ({ workArea: laptop }) }
  expect(clampToDisplay(screen, rect(3000, -200, 800.4, 1200))).toEqual(rect(712, 25, 800, 944))
})

test('tabs are kept without what is no tab', () => {
  const engine = { backend: 'codex', codexModel: 7, token: 'x' }
  const room = { projectId: 'p', memberSlug: 'ada', browsingThreadId: 't1', position: 0 }
  const withAda = { projectId: 'p', threadId: 't_member_1', memberSlug: 'ada' }
  expect(
    cleanChatTabs({
      rooms: [room, { ...room, position: 5 }, { projectId: 'p' }, null],
      threads: [
        { ...withAda, engine, position: -1 },
        { ...withAda, threadId: 't2', engine, position: 1.5 },
        { projectId: 'p'.repeat(201), threadId: 't3' },
      ],
    }),
  ).toStrictEqual({
    rooms: [room],
    threads: [
      { ...withAda, engine: { backend: 'codex' } },
      { ...withAda, threadId: 't2' },
    ],
  })
  expect(cleanChatTabs({ threads: [] })).toBeUndefined()
})

test('only the person’s own launch keeps a layout', () => {
  expect(keepsLayout({ TARQUEN_AGENT_RUN: '0' }, false)).toBe(true)
  expect(keepsLayout({}, true)).toBe(false)
  expect(keepsLayout({ TARQUEN_BACKGROUND_WINDOW: '1' }, false)).toBe(false)
})
