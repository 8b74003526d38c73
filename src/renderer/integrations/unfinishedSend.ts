/**
 * A window that is closed gets no last word. So an email that is on its way leaves a sentence in the window storage, and
 * whoever opens that screen next reads it, unless the send has taken it back. Nothing is ever sent again from here.
 */
import { numberOf, recordOf, textOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import { windowStorage } from '../windowStorage'

/** `place` names the person and where they write from. */
export function unfinishedSend(place: string) {
  const key = `tarquen:unfinished-send:v1:${place}`
  const read = () => recordOf(jsonOf(windowStorage.read(key) ?? ''))
  const clear = () => windowStorage.remove(key)
  let telling: ReturnType<typeof setTimeout> | undefined

  return {
    clear,

    /** The sentence becomes true after that time: until then the send may still be running in another window. */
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

    /** What isn't told yet stays for the next screen. */
    stopTelling: () => clearTimeout(telling),
  }
}
