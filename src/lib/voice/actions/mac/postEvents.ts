import { ASK_FOR_ACCESSIBILITY } from '../../../computerUse/macAccess'
import { LISTED_AS } from '../../../security/privacyPanes'

const NOT_ALLOWED = `Allow Accessibility for Nuvro in System Settings first. ${LISTED_AS}`

/**
 * Begins a script that posts keys or clicks. macOS drops them without a word until the person has allowed it. Modifiers
 * don't count: the person may be holding the key they talk with.
 */
export const POSTS_EVENTS = `
ObjC.import('CoreGraphics')
ObjC.import('ApplicationServices')
if (!(${ASK_FOR_ACCESSIBILITY})) throw new Error(${JSON.stringify(NOT_ALLOWED)})
const HARDWARE = 0
function post(event, seconds) {
  $.CGEventSetFlags(event, 0)
  $.CGEventPost(HARDWARE, event)
  // The script's own delay() may take a whole frame each time.
  $.NSThread.sleepForTimeInterval(seconds)
}`
