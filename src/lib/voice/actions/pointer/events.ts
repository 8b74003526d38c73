/** The pointer's events, each deed posted by a short run of its own. */
import type { Desktop, Point } from '../desktop'
import { POSTS_EVENTS } from '../mac/postEvents'
import { fail } from '../outcome'
import { NO_POSITION, numbersIn } from './geometry'

const CLICKS = {
  click: ['Left', 'Left', 1],
  double_click: ['Left', 'Left', 2],
  right_click: ['Right', 'Right', 1],
  middle_click: ['Other', 'Center', 1],
} as const

export type Click = keyof typeof CLICKS

const IMPORT = "ObjC.import('CoreGraphics')"

/** An application takes two clicks for a double one, and a moving pointer for a drag, only when the events say so. */
const MOUSE = `${POSTS_EVENTS}
function mouse(type, point, button, count) {
  const event = $.CGEventCreateMouseEvent(null, type, point, button)
  $.CGEventSetIntegerValueField(event, $.kCGMouseEventClickState, count)
  post(event, 0.02)
}
const moveTo = point => mouse($.kCGEventMouseMoved, point, $.kCGMouseButtonLeft, 0)
function click(down, up, point, button, times) {
  moveTo(point)
  for (let count = 1; count <= times; count++) for (const type of [down, up]) mouse(type, point, button, count)
}
function drag(start, end, steps) {
  moveTo(start)
  mouse($.kCGEventLeftMouseDown, start, $.kCGMouseButtonLeft, 1)
  for (let step = 1; step <= steps; step++) {
    const between = side => start[side] + ((end[side] - start[side]) * step) / steps
    mouse($.kCGEventLeftMouseDragged, { x: between('x'), y: between('y') }, $.kCGMouseButtonLeft, 1)
  }
  mouse($.kCGEventLeftMouseUp, end, $.kCGMouseButtonLeft, 1)
}
function turnWheel(point, vertical, horizontal, times) {
  const [LINES, WHEELS] = [1, 2]
  moveTo(point)
  while (times-- > 0) post($.CGEventCreateScrollWheelEvent2(null, LINES, WHEELS, vertical, horizontal, 0), 0.02)
}`

/** A Mac is asked, as the shell sees the pointer only over our own windows. */
export async function readPointer({ mac, screen }: Desktop): Promise<Point> {
  if (!mac.isMac) return screen.getCursorScreenPoint() ?? fail(NO_POSITION)
  const lines = [IMPORT, 'const at = $.CGEventGetLocation($.CGEventCreate(null))', "at.x + ',' + at.y"]
  const [x = 0, y = 0] = numbersIn(await mac.javaScript(lines, NO_POSITION), 2) ?? fail(NO_POSITION)
  return { x: Math.round(x), y: Math.round(y) }
}

export async function warpVoiceMouse({ mac }: Desktop, point: Point): Promise<void> {
  const lines = [
    IMPORT,
    `$.CGWarpMouseCursorPosition(${at(point)})`,
    '$.CGAssociateMouseAndMouseCursorPosition(true)',
  ]
  await mac.javaScript(lines, 'Mouse move failed.')
}

export async function runVoiceMouseClickAtPoint({ mac }: Desktop, point: Point, kind: Click): Promise<void> {
  const [type, button, times] = CLICKS[kind]
  const event = `$.kCGEvent${type}Mouse`
  const call = `click(${event}Down, ${event}Up, ${at(point)}, $.kCGMouseButton${button}, ${times})`
  await mac.javaScript([MOUSE, call], 'Mouse click failed.')
}

export async function turnWheel(
  { mac }: Desktop,
  point: Point,
  { vertical, horizontal, count }: Record<'vertical' | 'horizontal' | 'count', number>,
): Promise<void> {
  const call = `turnWheel(${at(point)}, ${vertical}, ${horizontal}, ${count})`
  await mac.javaScript([MOUSE, call], 'Mouse wheel scroll failed.')
}

export async function runVoiceMouseDragBetweenPoints(
  { mac }: Desktop,
  start: Point,
  end: Point,
): Promise<void> {
  await mac.javaScript([MOUSE, `drag(${at(start)}, ${at(end)}, 10)`], 'Mouse drag failed.')
}

const at = ({ x, y }: Point) => `{ x: ${x}, y: ${y} }`
