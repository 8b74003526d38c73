/**
 * A window that is closed gets no last word. So an email that is on its way leaves a sentence in the window storage, and
 * whoever opens that list next reads it, unless the send has taken it back. Nothing is ever sent again from here.
 */
import { numberOf, recordOf, textOf } from '../../../../lib/base/json/fields'
import { jsonOf } from '../../../../lib/base/json/json'
import { windowStorage } from '../../../windowStorage'

export function unfinishedSend(listKey: string) {
  const key = `tarquen:crm-unfinished-send:v1:${listKey}`
  const read = () => recordOf(jsonOf(windowStorage.read(key) ?? ''))
  const clear = () => windowStorage.remove(key)

  return {
    clear,

    /** The sentence becomes true after that time: until then the send may still be running in another window. */
    note: (text: string, afterMs: number) =>
      windowStorage.write(key, JSON.stringify({ text, from: Date.now() + afterMs })),

    tellLeftover(tell: (text: string) => void): void {
      const from = numberOf(read().from)
      if (from === null) return
      setTimeout(() => {
        const left = read()
        if (left.from !== from) return
        clear()
        tell(textOf(left.text))
      }, from - Date.now())
    },
  }
}
