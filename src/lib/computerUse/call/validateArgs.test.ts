import { expect, test } from 'vitest'
import { pointsToShot, screenView, shotToPoints } from './screenView'
import { validateArgs } from './validateArgs'

test.each([
  [
    { action: ' Click ', x: 12.5, y: '12', text: 'ignored' },
    { action: 'click', x: 13, y: 12 },
  ],
  [
    { action: 'move', x: -0.4, y: 0 },
    { action: 'move', x: 0, y: 0 },
  ],
  [
    { action: 'scroll', direction: 'UP' },
    { action: 'scroll', direction: 'up', amount: 3 },
  ],
  [
    { action: 'type', text: '  ' },
    { action: 'type', text: '  ' },
  ],
  [
    { action: 'wait', seconds: '0.5' },
    { action: 'wait', seconds: 0.5 },
  ],
  [
    { action: 'key', keys: 'Command+Option+cmd+ArrowLeft' },
    { action: 'key', keys: 'cmd+alt+left', key: 'left', modifiers: ['cmd', 'alt'] },
  ],
  [
    { action: 'key', keys: 'cmd++' },
    { action: 'key', keys: 'cmd+=', key: '=', modifiers: ['cmd'] },
  ],
])('%j is understood', (raw, args) =>
  expect(validateArgs(raw)).toEqual({ ok: true, action: args.action, args }),
)

test.each([
  [['click'], 'action must be one of: screenshot, click, double_click'],
  [{ action: 'click', x: ' ', y: 1 }, 'x and y must be whole numbers'],
  [{ action: 'drag', x: 1, y: 1, to_x: -1, to_y: 1 }, 'to_x and to_y must not be negative'],
  [{ action: 'scroll', x: 1, direction: 'sideways' }, 'x and y must be whole numbers'],
  [{ action: 'scroll', direction: 'up', amount: 51 }, 'from 1 to 50'],
  [{ action: 'type', text: 'a'.repeat(4001) }, 'at most 4000 characters'],
  [{ action: 'wait', seconds: 10.01 }, 'at most 10'],
  [{ action: 'open_app', app: '/Applications/Notes' }, 'not a path'],
  [{ action: 'key', keys: '+' }, 'unknown key: +'],
  [{ action: 'key', keys: 'Ctrl+' }, 'keys has an empty part: Ctrl+'],
  [{ action: 'key', keys: 'constructor+a' }, 'unknown modifier: constructor'],
])('turns away case %#', (raw, error) =>
  expect(validateArgs(raw)).toMatchObject({ ok: false, error: expect.stringContaining(error) }),
)

test('the last pixel of a display left of the main one lies on it, and leads back to itself', () => {
  const view = screenView({ bounds: { x: -1920, y: 0, width: 1920, height: 1080 } }, { width: 0, height: 9 })
  expect(view.shot).toEqual({ width: 1280, height: 720 })
  expect(shotToPoints(view, 1279, 719)).toEqual({ x: -1.5, y: 1078.5 })
  expect(pointsToShot(view, -1.5, 1078.5)).toEqual({ x: 1279, y: 719 })
})
