import { expect, test } from 'vitest'
import type { Screenshot } from '../frame/screenshot'
import type { Composition } from './composition'
import { tasteVerdict } from './verdict'

const metrics = { width: 1280, height: 820, samples: 12_000, avgLum: 200, range: 200, nonBlank: true }
const picture: Screenshot = { ok: true, path: 'window.png', metrics }

const box = (left: number, right: number) => ({
  left,
  right,
  width: right - left,
  top: 44,
  bottom: 820,
  height: 776,
})

const goodComposition = (): Composition => ({
  isChatShown: true,
  hasNavigation: true,
  viewport: { width: 1280, height: 820 },
  brain: {
    text: 'Project brain Score check Refresh Nuvro Learning replay',
    rect: box(960, 1280),
    hasDial: true,
    formula: 'closed',
    manualContext: 'absent',
  },
  team: { text: 'Team: Scout is waiting for the rain', hasTable: true, teamZ: 0, voiceZ: 0 },
  rects: { sidebarRect: box(0, 248), teamRect: box(248, 960), railRect: box(960, 1280), voiceRect: null },
  tasks: { text: 'Tasks', clicked: true, mode: 'plan', laneIds: ['capture', 'plan'], showsControls: false },
  clusterRect: box(900, 1200),
  overflowingButtons: [],
})

function less20Points(seen: Composition): Composition {
  Object.assign(seen.brain, { hasDial: false, formula: 'open' })
  seen.overflowingButtons = ['Refresh Nuvro']
  return seen
}

test.each<[string, (seen: Composition) => unknown, object]>([
  ['nothing amiss', () => {}, { ok: true, score: 100 }],
  [
    '25 minor points lost',
    seen => Object.assign(less20Points(seen).brain, { manualContext: 'open' }),
    { ok: true, score: 83, dimensions: [100, 40, 86, 100].map(score => ({ score })) },
  ],
  [
    '26 lost, which the picture must not make up for',
    seen => Object.assign(less20Points(seen).tasks, { showsControls: true }),
    { ok: false, score: 83, criticalFailed: [] },
  ],
  [
    'the voice launcher 5 px from the team',
    seen => Object.assign(seen.rects, { voiceRect: box(965, 1000) }),
    { ok: false, score: 95, criticalFailed: ['team-screen-avoids-voice'] },
  ],
  [
    'the team over both its neighbours',
    seen => Object.assign(seen.rects, { teamRect: box(246, 962) }),
    { ok: false, failed: ['team-screen-avoids-sidebar', 'team-screen-avoids-rail'] },
  ],
  [
    'the word "ai"',
    seen => Object.assign(seen.tasks, { text: 'Ask ai' }),
    { ok: true, failed: ['no-ai-copy'] },
  ],
])('%s', (_story, spoil, expected) => {
  const facts = goodComposition()
  spoil(facts)
  expect(tasteVerdict({ facts }, picture).verdict).toMatchObject(expected)
})

test('a blank page, a script that failed and a missing picture each fail the run', () => {
  const verdicts = [
    tasteVerdict({ facts: { blankText: '' } }, picture),
    tasteVerdict({ failure: { message: 'gone', stack: 'gone' } }, picture),
    tasteVerdict({ facts: goodComposition() }, { ok: false, path: 'window.png', error: 'disk full' }),
  ]
  expect(verdicts.map(({ verdict }) => verdict)).toMatchObject([
    { ok: false, score: 50, criticalFailed: ['rendered-body'] },
    { ok: false, score: 50, criticalFailed: ['execute-js'] },
    { ok: false, score: 92, criticalFailed: ['screenshot-nonblank'] },
  ])
})
