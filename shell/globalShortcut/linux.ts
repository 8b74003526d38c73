import { ask, xServer } from '../system/xServer'
import type { Grab } from '.'

const MASKS = { shift: 1, control: 4, alt: 8, meta: 64 }
const ANY_MODIFIER = MASKS.shift | MASKS.control | MASKS.alt | MASKS.meta
/** Caps Lock and Num Lock count as held keys, so a shortcut is registered for each of their states. */
const LOCKS = [0, 2, 16, 18]
const NAMED_KEYS: Record<string, number> = { escape: 0xff1b, enter: 0xff0d, tab: 0xff09 }
const F1 = 0xffbe
const WITHOUT_FREEZING = 1

export const grab: Grab = async (accelerator, pressed) => {
  // On a Wayland desktop the X server would accept the shortcut, but it gets only the keys of its own few windows.
  if (process.env.WAYLAND_DISPLAY) throw new Error('This desktop gives keys only to the focused window.')
  const { client, root, min_keycode: first, max_keycode: last } = await xServer()
  const keyboard = await ask<number[][]>(reply => client.GetKeyboardMapping(first, last - first + 1, reply))
  const code = first + keyboard.findIndex(symbols => symbols.includes(symbolOf(accelerator.key)))
  if (code < first) throw new Error('The keyboard has no such key.')
  const modifiers = (['shift', 'control', 'alt', 'meta'] as const)
    .filter(name => accelerator[name])
    .reduce((mask, name) => mask | MASKS[name], 0)

  function listener({ name, keycode, buttons }: { name: string; keycode: number; buttons: number }) {
    if (name === 'KeyPress' && keycode === code && (buttons & ANY_MODIFIER) === modifiers) pressed()
  }
  function release() {
    client.off('event', listener)
    return Promise.all(LOCKS.map(lock => ask(reply => client.UngrabKey(root, code, modifiers | lock, reply))))
  }

  client.on('event', listener)
  try {
    await Promise.all(
      LOCKS.map(lock =>
        ask(reply =>
          client.GrabKey(root, 0, modifiers | lock, code, WITHOUT_FREEZING, WITHOUT_FREEZING, reply),
        ),
      ),
    )
    return release
  } catch (error) {
    await release()
    throw error
  }
}

const symbolOf = (key: string): number =>
  key.length === 1 ? key.charCodeAt(0) : (NAMED_KEYS[key] ?? F1 + Number(key.slice(1)) - 1)
