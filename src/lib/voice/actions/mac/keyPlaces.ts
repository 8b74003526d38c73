/**
 * A keyboard without Latin letters has no key for the "c" of Command-C, and `keystroke` would press "a" in its place:
 * everything would be selected, and the next text replace it. With Command held, macOS goes by a US keyboard's places.
 */

/** The sign on each key of a US keyboard, in the order of the key codes. */
const US_KEYS = `asdfhgzxcv bqweryt123465=97-80]ou[ip lj'k;\\,/nm.  \``
const SHORTCUT = /^keystroke "\\?(\S)" using/

/** Answers "true" for a keyboard that bears letters, but no Latin ones. */
export const LACKS_LATIN_LETTERS = `
ObjC.import('CoreGraphics')
ObjC.import('AppKit')
const signs = Array.from({ length: ${US_KEYS.length} }, (_, code) =>
  $.NSEvent.eventWithCGEvent($.CGEventCreateKeyboardEvent(null, code, true)).charactersIgnoringModifiers.js || '')
const letters = signs.filter(sign => /\\p{L}/u.test(sign))
letters.length > 0 && !letters.some(sign => /[a-z]/i.test(sign))`

export const isShortcut = (line: string): boolean => SHORTCUT.test(line)

export const pressedByPlace = (line: string): string =>
  line.replace(SHORTCUT, (stroke, sign: string) => {
    const code = US_KEYS.indexOf(sign)
    return code < 0 ? stroke : `key code ${code} using`
  })
