/** Moving, clicking, scrolling and dragging. What goes to a named place works on the screen and in the front window alike. */
import type { Fields } from '../../../base/json/fields'
import type { Desktop, Point } from '../desktop'
import { type Done, rowOf } from '../outcome'
import { repeatCount, repeated } from '../words'
import {
  type Click,
  readPointer,
  runVoiceMouseClickAtPoint,
  runVoiceMouseDragBetweenPoints,
  turnWheel,
  warpVoiceMouse,
} from './events'
import { clampVoiceMousePoint, type FindSurface, inWindow, workAreaNear } from './geometry'

const NEEDS_MAC = 'Mouse control requires macOS.'
const WHEEL_NEEDS_MAC = 'Mouse wheel control requires macOS.'
const DRAG_NEEDS_MAC = 'Mouse drag control requires macOS.'

const NUDGE_POINTS = 80
const DRAG_POINTS = 140

const DIRECTIONS = { left: { x: -1, y: 0 }, right: { x: 1, y: 0 }, up: { x: 0, y: -1 }, down: { x: 0, y: 1 } }

/** In lines. */
const VOICE_DESKTOP_MOUSE_WHEEL_ACTIONS = {
  left: { vertical: 0, horizontal: 5 },
  right: { vertical: 0, horizontal: -5 },
  up: { vertical: 5, horizontal: 0 },
  down: { vertical: -5, horizontal: 0 },
}

const CLICKED: Record<Click, string> = {
  click: 'Clicked',
  double_click: 'Double-clicked',
  right_click: 'Right-clicked',
  middle_click: 'Middle-clicked',
}

export async function getVoiceMouseStatus(desktop: Desktop): Promise<Done> {
  const { from: rawPoint, point } = await pointerNow(desktop)
  return {
    message: `Mouse is at ${point.x}, ${point.y}.`,
    observed: { point, rawPoint, display: workAreaNear(desktop, rawPoint) },
  }
}

export async function moveVoiceMouse(desktop: Desktop, where: FindSurface, target: string): Promise<Done> {
  desktop.mac.require(NEEDS_MAC)
  const { placeOf, unsupported, facts } = await where(desktop)
  const { label, point } = placeOf(target, unsupported.target)
  await warpVoiceMouse(desktop, point)
  return { message: `Moved mouse to ${label}.`, observed: { target, point, ...facts } }
}

export async function nudgeVoiceMouse(desktop: Desktop, direction: string, asked: unknown): Promise<Done> {
  desktop.mac.require(NEEDS_MAC)
  const [way, count] = [rowOf(DIRECTIONS, direction, 'Unsupported mouse nudge.'), repeatCount(asked)]
  const from = await readPointer(desktop)
  let point = from
  for (let step = 0; step < count; step++) {
    point = clampVoiceMousePoint(desktop, moved(point, way, NUDGE_POINTS))
    await warpVoiceMouse(desktop, point)
  }
  return {
    message: repeated(`Nudged mouse ${direction}`, count),
    observed: { direction, from, point, count },
  }
}

export async function runVoiceCurrentMouseClick(desktop: Desktop, action: string): Promise<Done> {
  desktop.mac.require(NEEDS_MAC)
  const { from, point } = await pointerNow(desktop)
  return click(desktop, action, { label: 'current pointer', point }, { source: 'current_pointer', from })
}

export async function runVoiceMouseClick(
  desktop: Desktop,
  where: FindSurface,
  target: string,
  action: string,
): Promise<Done> {
  desktop.mac.require(NEEDS_MAC)
  const { placeOf, unsupported, facts } = await where(desktop)
  return click(desktop, action, placeOf(target, unsupported.target), {
    target,
    ...(facts && { source: 'current_window', ...facts }),
  })
}

export async function scrollVoiceMouseWheel(
  desktop: Desktop,
  direction: string,
  count: unknown,
): Promise<Done> {
  const turn = wheelTurn(desktop, direction, count)
  const { from, point } = await pointerNow(desktop)
  await turnWheel(desktop, point, turn)
  return {
    message: repeated(`Scrolled mouse wheel ${direction}`, turn.count),
    observed: { ...turn, from, point },
  }
}

export async function scrollVoiceMouseWheelInWindow(
  desktop: Desktop,
  direction: string,
  count: unknown,
): Promise<Done> {
  const turn = wheelTurn(desktop, direction, count)
  const { placeOf, unsupported, facts } = await inWindow(desktop)
  const { point } = placeOf('center', unsupported.target)
  await turnWheel(desktop, point, turn)
  return {
    message: repeated(`Scrolled current window ${direction}`, turn.count),
    observed: { ...turn, point, ...facts },
  }
}

export async function dragVoiceMouse(desktop: Desktop, direction: string, asked: unknown): Promise<Done> {
  desktop.mac.require(DRAG_NEEDS_MAC)
  const [way, count] = [rowOf(DIRECTIONS, direction, 'Unsupported mouse drag.'), repeatCount(asked)]
  const { from, point: start } = await pointerNow(desktop)
  let end = start
  for (let step = 0; step < count; step++) {
    const next = clampVoiceMousePoint(
      desktop,
      moved(end, way, DRAG_POINTS),
      'Could not resolve mouse drag target.',
    )
    await runVoiceMouseDragBetweenPoints(desktop, end, next)
    end = next
  }
  return {
    message: repeated(`Dragged mouse ${direction}`, count),
    observed: { direction, from, start, end, count },
  }
}

export async function dragVoiceMouseToTarget(
  desktop: Desktop,
  where: FindSurface,
  target: string,
): Promise<Done> {
  desktop.mac.require(DRAG_NEEDS_MAC)
  const { from, point: start } = await pointerNow(desktop)
  const { placeOf, unsupported, facts } = await where(desktop)
  const { label, point: end } = placeOf(target, unsupported.dragTo)
  await runVoiceMouseDragBetweenPoints(desktop, start, end)
  return { message: `Dragged mouse to ${label}.`, observed: { target, from, start, end, ...facts } }
}

export async function dragVoiceMouseBetweenTargets(
  desktop: Desktop,
  where: FindSurface,
  from: string,
  target: string,
): Promise<Done> {
  desktop.mac.require(DRAG_NEEDS_MAC)
  const { placeOf, unsupported, facts } = await where(desktop)
  const [start, end] = [placeOf(from, unsupported.dragBetween), placeOf(target, unsupported.dragBetween)]
  await runVoiceMouseDragBetweenPoints(desktop, start.point, end.point)
  return {
    message: `Dragged mouse from ${start.label} to ${end.label}.`,
    observed: { from, target, start: start.point, end: end.point, ...facts },
  }
}

/** Where it is, and the nearest point that is on neither the menu bar nor the Dock. */
async function pointerNow(desktop: Desktop) {
  const from = await readPointer(desktop)
  return { from, point: clampVoiceMousePoint(desktop, from) }
}

async function click(
  desktop: Desktop,
  asked: string,
  { label, point }: { label: string; point: Point },
  facts: Fields,
): Promise<Done> {
  const action = Object.hasOwn(CLICKED, asked) ? (asked as Click) : 'click'
  await runVoiceMouseClickAtPoint(desktop, point, action)
  return { message: `${CLICKED[action]} ${label}.`, observed: { ...facts, action, point } }
}

function wheelTurn({ mac }: Desktop, direction: string, count: unknown) {
  mac.require(WHEEL_NEEDS_MAC)
  const lines = rowOf(VOICE_DESKTOP_MOUSE_WHEEL_ACTIONS, direction, 'Unsupported mouse wheel scroll.')
  return { direction, ...lines, count: repeatCount(count) }
}

const moved = ({ x, y }: Point, way: Point, distance: number): Point => ({
  x: x + way.x * distance,
  y: y + way.y * distance,
})
