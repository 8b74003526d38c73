/** Shortcuts that work in whichever program has the keyboard. The system answers later, so registering is a promise. */
import { type Accelerator, acceleratorLabel, parseAccelerator } from '../accelerator'

/** Answers what lets go of the keys again; fails when they can't be had. */
export type Grab = (accelerator: Accelerator, pressed: () => void) => Promise<() => Promise<unknown>>

const held = new Map<string, () => Promise<unknown>>()
let last: Promise<unknown> = Promise.resolve()

export const globalShortcut = {
  /** False when it is refused: another program has it, we have it already, or the desktop lets nobody listen. */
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

  /** Once it has settled, the keys reach other programs again. */
  unregister(shortcut: string): Promise<void> {
    return inTurn(async () => {
      const release = held.get(nameOf(shortcut))
      held.delete(nameOf(shortcut))
      // With the connection to the system the keys have gone as well.
      await release?.().catch(() => {})
    })
  },
}

const nameOf = (shortcut: string) => acceleratorLabel(parseAccelerator(shortcut))

/** Callers needn't wait for one call before they make the next. */
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = last.then(work, work)
  last = result
  return result
}
