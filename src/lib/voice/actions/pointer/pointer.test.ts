import { expect, test } from 'vitest'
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

test('a right click that fails lets go of Control, and without a window nothing is clicked', async () => {
  const { act, standIn, scripts } = voiceActionsAtWork()
  standIn.answer(
    'osascript',
    { when: 'click at', status: 1, stderr: 'Not allowed.' },
    { when: 'window 1', status: 1, stderr: 'No front window.' },
  )
  expect((await act('mouse_click_current', { action: 'right_click' })).error).toBe('Not allowed.')
  expect(scripts().at(-1)).toEqual(['tell application "System Events"', 'key up control', 'end tell'])
  expect((await act('mouse_window_click', { target: 'center' })).error).toBe('No front window.')
  expect(String(scripts().at(-1))).not.toContain('click')
})
