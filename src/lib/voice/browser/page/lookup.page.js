/** Finds the element that a spoken name means. */
import { all, labelOf, normalized, shownText, textFrom } from './elements.page.js'
import { isCovered, isReachable, isSpeck } from './reach.page.js'

/** @import { AnyElement } from './elements.page.js' */

/** 0 when they are equal, 1 when the label starts so, 2 when it holds it, else -1. @param {string} label @param {string} query */
export function rankOf(label, query) {
  const [text, wanted] = [normalized(label), normalized(query)]
  return [text === wanted, text.startsWith(wanted), text.includes(wanted)].indexOf(true)
}

/** As people read a label: "Email *" and "Email:" are called "Email". @param {unknown} text */
const withoutMarks = text => normalized(text).replace(/^[*\s]+|[*:\s]+$/g, '')

/** Whether one of the texts that people read is just that name. @param {AnyElement} element @param {string} query @param {string[]} sources */
export const isCalled = (element, query, sources) =>
  sources
    .filter(source => !['name', 'id', 'type'].includes(source))
    .map(source => (source === 'innerText' ? wordsOn(element) : textFrom(element, source)))
    .some(text => withoutMarks(text) === withoutMarks(query))

/** Without a shortcut, and without what only screen readers say. @param {AnyElement} element */
function wordsOn(element) {
  const asides = all('*', element).filter(part => part.matches('kbd') || isSpeck(part))
  if (asides.length === 0) return shownText(element)
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const words = []
  while (texts.nextNode())
    if (!asides.some(part => part.contains(texts.currentNode))) words.push(texts.currentNode.textContent)
  return words.join(' ')
}

/**
 * The reachable element whose label fits a spoken name best; of equals, the earliest. `index` counts from 1. Where people
 * read just that name on one that isn't allowed, nothing else is taken for it: "save" is not "Save as new".
 * @param {AnyElement[]} elements @param {string} query @param {string[]} sources
 * @param {(element: AnyElement, label: string) => boolean} isAllowed
 */
export function bestNamed(elements, query, sources, isAllowed) {
  let best = null
  let bestRank = Infinity
  for (const [position, element] of elements.entries()) {
    const label = labelOf(element, sources)
    const score = rankOf(label, query)
    if (score < 0) continue
    const isNamesake = isCalled(element, query, sources)
    // Most labels repeat themselves or begin with an id, and are no worse a name for it. Of equals, one may lie below an overlay.
    const rank = (score > 0 && isNamesake ? 0.5 : score) + (isCovered(element) ? 0.25 : 0)
    if (rank >= bestRank) continue
    if (isAllowed(element, label)) {
      if (!isReachable(element)) continue
      best = { element, label, index: position + 1, score }
      bestRank = rank
    } else if (isNamesake && bestRank >= 1 && isReachable(element)) {
      best = null
      bestRank = 1
    }
    if (bestRank === 0) break
  }
  return best
}
