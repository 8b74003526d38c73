import { expect, test } from 'vitest'
import type { Divuved99Result } from '../../../types'
import { createDivuvedScreen } from './divuvedScreen'
import { sessionFrame } from './sessionFrame'

const snapshot = (current: object | null, minutes = 0) =>
  ({ ok: true, state: { current }, week: [{ date: '2026-06-01', minutes }] }) as Divuved99Result

test('a late poll never paints over a start, and a failed one keeps the picture', async () => {
  const answers: ((result: Divuved99Result) => void)[] = []
  const { state, poll, write } = createDivuvedScreen(() => new Promise(answer => answers.push(answer)))
  const focus = { kind: 'focus', minutes: 25 } as const
  const all = Promise.all([
    poll(),
    write({ op: 'start', ...focus }),
    write({ op: 'start', ...focus }),
    poll(),
  ])
  expect(answers).toHaveLength(3)
  answers[1]!(snapshot(focus))
  answers[0]!(snapshot(null))
  answers[2]!({ ok: false, error: 'Unreadable' })
  await all
  expect(state.getState()).toMatchObject({ snapshot: { state: { current: focus } }, pollError: 'Unreadable' })

  const last = poll()
  answers[3]!(snapshot(null, 25))
  await last
  expect(state.getState()).toMatchObject({ finish: { ...focus, isDone: true }, pollError: '' })
})

test.each([
  [0, false, { time: '10:00', dashOffset: 0, breath: 'In', orbScale: 0.86 }],
  [4000, false, { time: '09:56', breath: 'Out', orbScale: 1 }],
  [150_000, false, { dashOffset: 25, head: { x: 8, y: expect.closeTo(120) } }],
  [540_800, false, { time: '01:00' }],
  [700_000, false, { time: '00:00', dashOffset: 100 }],
  [700_000, true, { time: '10:00', dashOffset: 0 }],
])('%d ms after the answer (paused: %s)', (sinceMs, paused, frame) => {
  expect(
    sessionFrame({ minutes: 10, remainingMs: 600_000, paused, arrivedAt: 50 }, 50 + sinceMs),
  ).toMatchObject(frame)
})
