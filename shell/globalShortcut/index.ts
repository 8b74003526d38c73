/**
 * Shortcuts that work whichever program has the keyboard. The system answers later, so registering one returns a
 * promise.
 */
import { type Accelerator, acceleratorLabel, parseAccelerator } from '../accelerator'

/** Registers a shortcut with the system. Returns a function that releases it; fails if the keys aren't available. */
export type Grab = (accelerator: Accelerator, pressed: () => void) => Promise<() => Promise<unknown>>

const held = new Map<string, () => Promise<unknown>>()
let last: Promise<unknown> = Promise.resolve()

export const globalShortcut = {
  /**
   * Returns false if the shortcut is refused: another program has it, we have it already, or the desktop doesn't allow
   * it.
   */
  register(shortcut: string, pressed: () => void): Promise<boolean> {
    return inTurn(async () => {
      const name = nameOf(shortcut)
      if (held.has(name)) return false
      const { grab } = await (process.platform === 'darwin' ? import('./mac') : import('./linux'))
      const release = await grab(parseAccelerator(shortcut), pressed).catch(() => undefined)
      if (release) held.set(name, release)
      return held.has(name)
    })
  },

  /** Once this has settled, other programs get the keys again. */
  unregister(shortcut: string): Promise<void> {
    return inTurn(async () => {
      const release = held.get(nameOf(shortcut))
      held.delete(nameOf(shortcut))
      // If this fails, the connection to the system is gone, and the shortcut with it.
      await release?.().catch(() => {})
    })
  },
}

const nameOf = (shortcut: string) => acceleratorLabel(parseAccelerator(shortcut))

/** Runs calls one after another, so callers needn't wait for one before they make the next. */
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = last.then(work, work)
  last = result
  return result
}
