import { expect, test } from 'vitest'
import { postedEvents } from '../../../../../test/fakes/mac/postedEvents'
import { voiceActionsAtWork } from '../../../../../test/support/voiceActionsAtWork'

test.each([
  ['mouse_move', { target: 'top_left' }, '', { point: { x: 96, y: 95 } }],
  ['mouse_click', { target: 'center', action: 'kick' }, '', { point: { x: 720, y: 463 }, action: 'click' }],
  ['mouse_window_move', { target: 'bottom_right' }, '100,100,400,300', { point: { x: 468, y: 376 } }],
  ['mouse_window_move', { target: 'top_left' }, '-1400,100,400,300', { point: { x: -1280, y: 124 } }],
  ['mouse_status', {}, '300.4,5', { point: { x: 300, y: 25 }, rawPoint: { x: 300, y: 5 } }],
  ['mouse_nudge', { direction: 'up', count: 2 }, '10,120', { point: { x: 10, y: 25 } }],
  ['mouse_drag', { direction: 'right', count: 2 }, '1200,100', { start: { x: 1200 }, end: { x: 1439 } }],
  [
    'mouse_wheel_scroll',
    { direction: 'down', count: 9 },
    '5,5',
    { point: { y: 25 }, vertical: -5, count: 5 },
  ],
])('%s %j keeps to the work area of its display', async (kind, fields, stdout, observed) => {
  const { act, standIn } = voiceActionsAtWork()
  standIn.answer('osascript', { stdout })
  expect(await act(kind, fields)).toMatchObject({ ok: true, observed })
})

test.each([
  [
    'mouse_click_current',
    { action: 'double_click' },
    ['left down 720 450 1', 'left up 720 450 1', 'left down 720 450 2', 'left up 720 450 2'],
  ],
  ['mouse_click_current', { action: 'right_click' }, ['right down 720 450 1', 'right up 720 450 1']],
  ['mouse_wheel_scroll', { direction: 'right', count: 2 }, ['1 2 0 -5 0', '1 2 0 -5 0']],
  ['type_text', { text: 'Ж🌱' }, ['0 true Ж', '0 false Ж', '0 true 🌱', '0 false 🌱']],
])('%s %j posts what a hand would, or says what to allow', async (kind, fields, events) => {
  const { act, standIn } = voiceActionsAtWork()
  expect(await act(kind, fields)).toMatchObject({ ok: true })
  const { args } = standIn.calls('osascript').at(-1)!
  expect(postedEvents(args).filter(event => !event.startsWith('moved'))).toEqual(events)
  expect(() => postedEvents(args, false)).toThrow(/^Allow Accessibility .* Terminal/)
})

test('a drag takes its time, and without a window nothing is clicked', async () => {
  const { act, standIn } = voiceActionsAtWork()
  standIn.answer(
    'osascript',
    { when: 'window 1', status: 1, stderr: '0:9: execution error: No front window. (-2700)' },
    { when: 'GetLocation', stdout: '100,100' },
  )
  await act('mouse_drag', { direction: 'right' })
  const drag = postedEvents(standIn.calls('osascript').at(-1)!.args)
  expect([drag.length, ...drag.slice(1, 3), drag.at(-1)]).toEqual([
    13,
    'left down 100 100 1',
    'dragged 114 100 1',
    'left up 240 100 1',
  ])
  const calls = standIn.calls().length
  expect((await act('mouse_window_click', { target: 'center' })).error).toBe('No front window.')
  expect(standIn.calls()).toHaveLength(calls + 1)
})
