import type { Mac } from './runner'

/**
 * Each character travels with its key event. `keystroke` would look for a key that bears it, and type "a" for every
 * letter that the person's keyboard lacks. No modifier counts: the person may be holding the key they talk with.
 */
const TYPE = `
ObjC.import('CoreGraphics')
ObjC.bindFunction('CGEventKeyboardSetUnicodeString', ['void', ['void *', 'unsigned long', 'void *']])
function run([text]) {
  for (const character of text) {
    const units = $(character).dataUsingEncoding($.NSUTF16LittleEndianStringEncoding)
    for (const isDown of [true, false]) {
      const event = $.CGEventCreateKeyboardEvent(null, 0, isDown)
      $.CGEventSetFlags(event, 0)
      $.CGEventKeyboardSetUnicodeString(event, character.length, units.bytes)
      $.CGEventPost(0, event)
      delay(0.002)
    }
  }
}`

/** Into the application in front. */
export const typeText = (mac: Mac, text: string): Promise<string> =>
  // No argument of a program can hold a NUL.
  mac.javaScript([TYPE], 'Could not type the text.', text.replaceAll('\0', ''))
