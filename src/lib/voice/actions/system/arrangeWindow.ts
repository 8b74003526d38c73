/** Places the front window on the primary display. */
import type { Rectangle } from '../../../windows/layout/grid'
import type { Desktop } from '../desktop'
import { FRONT_PROCESS, systemEvents } from '../mac/appleScript'
import { type Done, fail, rowOf } from '../outcome'
import { workAreaOf } from '../pointer/geometry'

const UNSUPPORTED = 'Unsupported window arrangement.'

/** As fractions of the work area. */
type Layout = [x: number, y: number, width: number, height: number]

const VOICE_DESKTOP_WINDOW_ARRANGE_TARGETS: Record<string, [label: string, ...Layout]> = {
  top_left_quarter: ['Moved current window to the top-left quarter', 0, 0, 0.5, 0.5],
  top_right_quarter: ['Moved current window to the top-right quarter', 0.5, 0, 0.5, 0.5],
  bottom_left_quarter: ['Moved current window to the bottom-left quarter', 0, 0.5, 0.5, 0.5],
  bottom_right_quarter: ['Moved current window to the bottom-right quarter', 0.5, 0.5, 0.5, 0.5],
  top_half: ['Moved current window to the top half', 0, 0, 1, 0.5],
  bottom_half: ['Moved current window to the bottom half', 0, 0.5, 1, 0.5],
  left_half: ['Moved current window to the left half', 0, 0, 0.5, 1],
  right_half: ['Moved current window to the right half', 0.5, 0, 0.5, 1],
  center: ['Centered current window', 0.16, 0.1, 0.68, 0.8],
  maximize: ['Maximized current window', 0, 0, 1, 1],
}

export async function arrangeVoiceWindow({ mac, screen }: Desktop, target: string): Promise<Done> {
  const [label, ...layout] = rowOf(VOICE_DESKTOP_WINDOW_ARRANGE_TARGETS, target, UNSUPPORTED)
  const frame = voiceWindowFrame(layout, workAreaOf(screen.getPrimaryDisplay()) ?? fail(UNSUPPORTED))
  await mac.script(
    systemEvents(
      `tell (${FRONT_PROCESS})`,
      'if not (exists window 1) then error "No front window to arrange."',
      `set position of window 1 to {${frame.x}, ${frame.y}}`,
      `set size of window 1 to {${frame.width}, ${frame.height}}`,
      'end tell',
    ),
    5000,
  )
  return { message: `${label}.`, observed: { target, frame } }
}

/** On a small display the least size may push the window past an edge. */
const voiceWindowFrame = ([x, y, width, height]: Layout, area: Rectangle): Rectangle => ({
  x: area.x + Math.round(area.width * x),
  y: area.y + Math.round(area.height * y),
  width: Math.min(area.width, Math.max(320, Math.round(area.width * width))),
  height: Math.min(area.height, Math.max(240, Math.round(area.height * height))),
})
