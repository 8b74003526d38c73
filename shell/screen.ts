/** The displays of the person's desktop. */
import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import { type Display, displayChanges, matchingDisplay, nearestDisplay } from './displays'
import { ShellEvent } from './events'
import type { Point, Rectangle } from './geometry'
import { beforeReady } from './startEngine'
import { watchSystem } from './systemWatch'

interface ScreenEvents {
  'display-added': [event: ShellEvent, display: Display]
  'display-removed': [event: ShellEvent, display: Display]
  'display-metrics-changed': [event: ShellEvent, display: Display, changedMetrics: string[]]
}

/** All displays. The first one is the person's main display. */
let displays: Display[] = []
let pointer: Point | undefined

class Screen extends EventEmitter<ScreenEvents> {
  /**
   * Returns where a window of the application last saw the pointer. Outside of them, the browser doesn't tell its
   * position.
   */
  getCursorScreenPoint = (): Point | undefined => pointer
  getPrimaryDisplay = (): Display => displays[0]!
  getDisplayMatching = (rectangle: Rectangle): Display => matchingDisplay(displays, rectangle)
  getDisplayNearestPoint = (point: Point): Display => nearestDisplay(displays, point)
}

export const screen = new Screen()

export function notePointer(at: Point): void {
  pointer = at
}

beforeReady(engine =>
  watchSystem(engine, async page => {
    const { screenInfos } = await page.send('Emulation.getScreenInfos')
    const before = displays
    displays = screenInfos.toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary)).map(describe)
    if (before.length === 0) return
    for (const [event, ...change] of displayChanges(before, displays))
      screen.emit(event, new ShellEvent(), ...change)
  }),
)

const describe = (info: Protocol.Emulation.ScreenInfo): Display => ({
  id: Number(info.id),
  bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
  workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
  scaleFactor: info.devicePixelRatio,
})
