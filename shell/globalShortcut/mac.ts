/**
 * Shortcuts on a Mac. A script can watch the keyboard but not take keys away: the program in front gets the shortcut as
 * well. Watching needs the person's permission under Accessibility; without it the shortcut is refused, and nobody is
 * asked.
 */
import { startMacHelper } from '../system/macHelper'
import type { Grab } from '.'

export const grab: Grab = (accelerator, pressed) =>
  new Promise((watching, refused) => {
    const helper = startMacHelper(SCRIPT, (message: 'watching' | 'pressed') =>
      message === 'pressed' ? pressed() : watching(release),
    )
    function release() {
      helper.end()
      return helper.ended
    }
    void helper.ended.then(() => refused(new Error('The system lets nobody watch the keyboard.')))
    helper.send(accelerator)
  })

const SCRIPT = `
ObjC.import('ApplicationServices')
const KEY_DOWN = 1 << 10
const MASKS = { shift: 1 << 17, control: 1 << 18, alt: 1 << 19, meta: 1 << 20 }
const NAMED_KEYS = { escape: 0x1b, enter: 0x0d, tab: 0x09 }
const F1 = 0xf704

function hear(wanted) {
  if (!$.AXIsProcessTrusted()) $.exit(1)
  const { key } = wanted
  const character = key.length === 1 ? key : String.fromCharCode(NAMED_KEYS[key] || F1 + Number(key.slice(1)) - 1)
  $.NSEvent.addGlobalMonitorForEventsMatchingMaskHandler(KEY_DOWN, event => {
    const flags = Number(event.modifierFlags)
    const held = Object.keys(MASKS).every(name => Boolean(flags & MASKS[name]) === wanted[name])
    if (held && event.charactersIgnoringModifiers.js.toLowerCase() === character) tell('pressed')
  })
  tell('watching')
}`
