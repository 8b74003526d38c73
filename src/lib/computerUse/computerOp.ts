/** What those who relay the tool `local_computer_op` need to know of it. */
import { type Fields, recordOf } from '../base/json/fields'

export const COMPUTER_OP_ACTIONS = [
  'screenshot',
  'click',
  'double_click',
  'right_click',
  'move',
  'drag',
  'type',
  'key',
  'scroll',
  'open_app',
  'wait',
  'cursor_position',
] as const

/** The form in which a result is kept: a picture of the screen goes to the backend alone. */
export function withoutScreenshotData(result: Fields): Fields {
  const screenshot = recordOf(result.screenshot)
  if (typeof screenshot.data !== 'string') return result
  return {
    ...result,
    screenshot: { ...screenshot, data: `[${screenshot.data.length} base64 chars omitted]` },
  }
}
