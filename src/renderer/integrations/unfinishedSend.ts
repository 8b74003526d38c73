/**
 * A closing window can't report whether a mail was sent. So a sentence about it is saved in the window storage until
 * then, and otherwise the next such screen shows it. Nothing is ever sent again from here.
 */
import { numberOf, recordOf, textOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import { windowStorage } from '../windowStorage'

/** `place` identifies the person and the screen. */
export function unfinishedSend(place: string) {
  const key = `tarquen:unfinished-send:v1:${place}`
  const read = () => recordOf(jsonOf(windowStorage.read(key) ?? ''))
  const clear = () => windowStorage.remove(key)
  let telling: ReturnType<typeof setTimeout> | undefined

  return {
    clear,

    /** The sentence is shown only after `afterMs`: until then, another window may still be sending. */
    note: (text: string, afterMs: number) =>
      windowStorage.write(key, JSON.stringify({ text, from: Date.now() + afterMs })),

    tellLeftover(tell: (text: string) => void): void {
      clearTimeout(telling)
      const from = numberOf(read().from)
      if (from === null) return
      telling = setTimeout(() => {
        const left = read()
        if (left.from !== from) return
        clear()
        tell(textOf(left.text))
      }, from - Date.now())
    },

    /** Unshown sentences remain for the next screen. */
    stopTelling: () => clearTimeout(telling),
  }
}
