/** An action in the helper's terms. */
import type { Fields } from '../../base/json/fields'
import type { HelperRequest } from '../helper/helperRunner'
import { MAX_SCREENSHOT_LONG_SIDE, outOfShot, type Point, type ScreenView, shotToPoints } from './screenView'
import type { ActionArgs } from './validateArgs'

const JPEG_QUALITY = 0.7
const MAX_SCREENSHOT_BASE64_BYTES = 250 * 1024

export const captureOptions = (hiddenWindows: readonly number[]) => ({
  max_long_side: MAX_SCREENSHOT_LONG_SIDE,
  format: 'jpeg',
  quality: JPEG_QUALITY,
  max_base64_bytes: MAX_SCREENSHOT_BASE64_BYTES,
  exclude_window_ids: hiddenWindows.filter(id => Number.isInteger(id) && id > 0),
})

/** Where the action begins and ends, as far as it says. Throws for a pixel outside the screenshot. */
export function pointsOf(args: Fields, view: ScreenView): Point[] {
  return ['', 'to_'].flatMap(prefix => {
    const [x, y] = [args[`${prefix}x`], args[`${prefix}y`]]
    if (typeof x !== 'number' || typeof y !== 'number') return []
    if (!outOfShot(view, x, y)) return shotToPoints(view, x, y)
    const { width, height } = view.shot
    throw new Error(`${prefix}x and ${prefix}y must be inside the ${width}x${height} screenshot`)
  })
}

/** `settle_ms` is the pause before the capture, `still_ms` the longest further wait for the screen to come to rest. */
export function helperRequest(args: ActionArgs, [start, end]: Point[], view: ScreenView): HelperRequest {
  const op = args.action
  const place = { ...start, display_id: view.display.id }
  switch (args.action) {
    case 'screenshot':
    case 'wait':
      return { op: 'screenshot', settle_ms: 0 }
    case 'cursor_position':
      return { op, settle_ms: 0 }
    case 'move':
      return { op, ...place, settle_ms: 150 }
    case 'drag':
      return { op, ...place, to_x: end?.x, to_y: end?.y, settle_ms: 400 }
    case 'scroll': {
      const { direction, amount } = args
      const along = (more: string, less: string) => ({ [more]: amount, [less]: -amount })[direction] ?? 0
      return { op, ...place, dx: along('left', 'right'), dy: along('up', 'down'), settle_ms: 350 }
    }
    case 'type':
      return { op, text: args.text, settle_ms: 300 }
    case 'key':
      return { op, keys: args.keys, settle_ms: 300, still_ms: 1500 }
    case 'open_app':
      return { op, app: args.app, settle_ms: 700, still_ms: 2000 }
    default:
      return { op, ...place, settle_ms: 300, still_ms: 1500 }
  }
}
