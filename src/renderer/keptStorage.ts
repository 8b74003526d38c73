/**
 * The window's storage for what can't be had again. The browser writes it to the disk some seconds later, and a crash takes
 * what it hasn't written: so the window keeps its last value as a text of its own too, and the newer of the two counts.
 */
import { keptTexts } from './keptTexts'

const COUNT = ':written'
const countOf = (text: string | null) => Number.parseInt(text ?? '', 10) || 0

export const keptStorage: Pick<Storage, 'getItem' | 'setItem'> = {
  getItem(key) {
    const kept = keptTexts.read(key)
    return countOf(kept) > countOf(localStorage.getItem(key + COUNT))
      ? kept.slice(kept.indexOf(' ') + 1)
      : localStorage.getItem(key)
  },

  setItem(key, value) {
    const count = Math.max(countOf(keptTexts.read(key)), countOf(localStorage.getItem(key + COUNT))) + 1
    localStorage.setItem(key, value)
    localStorage.setItem(key + COUNT, `${count}`)
    keptTexts.write(key, `${count} ${value}`)
  },
}
