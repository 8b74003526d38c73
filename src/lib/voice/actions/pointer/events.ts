/** The pointer's events, each posted by a short run of its own. */
import type { Desktop, Point } from '../desktop'
import { systemEvents } from '../mac/appleScript'
import { fail } from '../outcome'
import { NO_POSITION, numbersIn } from './geometry'

export type Click = 'click' | 'double_click' | 'right_click' | 'middle_click'

/** The shell knows it only over this application's own windows, so a Mac is asked. */
export async function readPointer(desktop: Desktop): Promise<Point> {
  if (!desktop.mac.isMac) return desktop.screen.getCursorScreenPoint() ?? fail(NO_POSITION)
  const lines = ['const at = $.CGEventGetLocation($.CGEventCreate(null))', "at.x + ',' + at.y"]
  const [x = 0, y = 0] = numbersIn(await run(desktop, lines, NO_POSITION), 2) ?? fail(NO_POSITION)
  return { x: Math.round(x), y: Math.round(y) }
}

export async function warpVoiceMouse(desktop: Desktop, point: Point): Promise<void> {
  const lines = [
    `$.CGWarpMouseCursorPosition(${at(point)})`,
    '$.CGAssociateMouseAndMouseCursorPosition(true)',
  ]
  await run(desktop, lines, 'Mouse move failed.')
}

export async function runVoiceMouseClickAtPoint(
  desktop: Desktop,
  point: Point,
  action: Click,
): Promise<void> {
  if (action === 'middle_click') {
    await warpVoiceMouse(desktop, point)
    const events = ['OtherMouseDown', 'OtherMouseUp'].map(type => post(type, point, 'Center'))
    await run(desktop, events, 'Middle click failed.')
    return
  }
  const click = `click at {${point.x}, ${point.y}}`
  const lines = {
    click: [click],
    double_click: [click, 'delay 0.08', click],
    right_click: ['key down control', click, RELEASE_CONTROL],
  }
  try {
    await desktop.mac.script(systemEvents(...lines[action]), 4000)
  } catch (failure) {
    // In a run of its own, as one that timed out can release nothing. The click's failure is the one to tell.
    if (action === 'right_click')
      await desktop.mac.script(systemEvents(RELEASE_CONTROL), 3000).catch(() => {})
    throw failure
  }
}

export async function turnWheel(
  desktop: Desktop,
  point: Point,
  { vertical, horizontal, count }: Record<'vertical' | 'horizontal' | 'count', number>,
): Promise<void> {
  await warpVoiceMouse(desktop, point)
  const turn = `$.CGEventPost(0, $.CGEventCreateScrollWheelEvent2(null, 1, 2, ${vertical}, ${horizontal}, 0))`
  await run(desktop, Array(count).fill(turn), 'Mouse wheel scroll failed.')
}

export async function runVoiceMouseDragBetweenPoints(
  desktop: Desktop,
  start: Point,
  end: Point,
): Promise<void> {
  await warpVoiceMouse(desktop, start)
  const events = [
    post('LeftMouseDown', start, 'Left'),
    post('LeftMouseDragged', end, 'Left'),
    post('LeftMouseUp', end, 'Left'),
  ]
  await run(desktop, events, 'Mouse drag failed.')
}

const RELEASE_CONTROL = 'key up control'

const run = ({ mac }: Desktop, lines: string[], otherwise: string) =>
  mac.javaScript(["ObjC.import('CoreGraphics')", ...lines], otherwise)

const at = ({ x, y }: Point) => `$.CGPointMake(${x}, ${y})`

const post = (type: string, point: Point, button: string) =>
  `$.CGEventPost(0, $.CGEventCreateMouseEvent(null, $.kCGEvent${type}, ${at(point)}, $.kCGMouseButton${button}))`
