import { POSTS_EVENTS } from './postEvents'
import type { Mac } from './runner'

/**
 * Each character travels with its key event. `keystroke` would look for a key that bears it, and type "a" for every
 * letter that the person's keyboard lacks.
 */
const TYPE = `${POSTS_EVENTS}
ObjC.bindFunction('CGEventKeyboardSetUnicodeString', ['void', ['void *', 'unsigned long', 'void *']])
const UTF16_LITTLE_ENDIAN = 0x94000100
function run([text]) {
  for (const character of text) {
    const units = $(character).dataUsingEncoding(UTF16_LITTLE_ENDIAN)
    for (const isDown of [true, false]) {
      const event = $.CGEventCreateKeyboardEvent(null, 0, isDown)
      $.CGEventKeyboardSetUnicodeString(event, character.length, units.bytes)
      post(event, 0.002)
    }
  }
}`

/** Into the application in front. */
export const typeText = (mac: Mac, text: string): Promise<string> =>
  // No argument of a program can hold a NUL.
  mac.javaScript([TYPE], 'Could not type the text.', text.replaceAll('\0', ''))
