/** Finds the element that a spoken name means. */
import {
  all,
  inWords,
  isVisible,
  labelOf,
  normalized,
  shownText,
  textFrom,
  UNSPACED,
} from './elements.page.js'
import { isCovered, isReachable, isSpeck } from './reach.page.js'

/** @import { AnyElement } from './elements.page.js' */

/** Added to a rank if the last word has another ending: "notification" on "Notifications". */
const INFLECTED = 3

/** These words before a name turn it into its opposite: "Don't save", "Continue without accepting", "不保存". */
const DENIED_BEFORE =
  /(?:(?:n't|\b(?:not|never|no|without|nicht|kein\w*|ohne|pas|sans|sin))\s(?:[^\s.]+\s){0,2}|不要?|别|別|勿|取消)$/
/** These do so behind a name: "保存しない", "저장 안 함". */
const DENIED_BEHIND = /^(?:し|を|は)?(?:ない|ません)|^ ?(?:안 |하지 )/

/**
 * 0 when they are equal, 1 when the label starts so, 2 when it holds it, and 3 more than that where a word has another ending;
 * else -1. Within words nothing is found: "OK" is no part of "Cookies", "agree" none of "Disagree", "age" none of "Message"
 * and "page 1" none of "Page 10".
 * @param {string} label @param {string} query
 */
export function rankOf(label, query) {
  const [text, name] = [spokenForm(label), spokenForm(query)]
  if (text === name) return 0
  // The " . " keeps a name from matching across both texts.
  const texts = `${text} . ${spokenForm(inWords(label))}`
  let rank = -1
  for (let at = texts.indexOf(name); at >= 0; at = texts.indexOf(name, at + 1)) {
    const [before, ending] = restOfWords(texts, at, at + name.length)
    const isInflected = ending.length <= 3 && (ending === 's' ? /\p{L}{3}$/u : /\p{L}{4}$/u).test(name)
    if (before || (ending && !isInflected)) continue
    if (
      DENIED_BEFORE.test(texts.slice(Math.max(0, at - 40), at)) ||
      DENIED_BEHIND.test(texts.slice(at + name.length))
    )
      continue
    const found = (at === 0 ? 1 : 2) + (ending ? INFLECTED : 0)
    if (rank < 0 || found < rank) rank = found
  }
  return rank
}

/**
 * The rest of the words that the stretch cuts at its start and end.
 * @param {string} text @param {number} start @param {number} end @returns {[string, string]}
 */
function restOfWords(text, start, end) {
  const name = text.slice(start, end)
  if (UNSPACED.test(name)) return ['', '']
  const before =
    /^[\p{L}\p{N}]/u.test(name) && /[\p{L}\p{N}]+$/u.exec(text.slice(Math.max(0, start - 30), start))
  const after = /[\p{L}\p{N}]$/u.test(name) && /^[\p{L}\p{N}]+/u.exec(text.slice(end, end + 30))
  return [before ? before[0] : '', after ? after[0] : '']
}

/** People say "mail" for "E-mail" and "phone" for "Telephone", and pages write "username" and "phonenumber". @param {unknown} text */
const spokenForm = text =>
  normalized(text)
    .replace(/\b(?:e-?|tele)(mail|phone)/g, '$1')
    .replace(/(\p{L}{4})(address|code|name|number)\b/gu, '$1 $2')

/** As people read a label: "Email *" and "Email:" are called "Email". @param {unknown} text */
const withoutMarks = text => spokenForm(text).replace(/^[*\s]+|[*:\s]+$/g, '')

/** Whether one of the visible texts is exactly that name. @param {AnyElement} element @param {string} query @param {string[]} sources */
export const isCalled = (element, query, sources) =>
  sources
    .filter(source => !['name', 'id', 'type'].includes(source))
    .map(source => (source === 'innerText' ? wordsOn(element) : textFrom(element, source)))
    .some(text => withoutMarks(text) === withoutMarks(query))

/** The visible text, without shortcuts and what only screen readers say. @param {AnyElement} element */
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
 * The reachable element whose label fits a spoken name best; of equals, the earliest. `index` counts from 1. If a
 * forbidden element has exactly that name, nothing else is taken for it: "save" is not "Save as new".
 * @param {AnyElement[]} elements @param {string} query @param {string[]} sources
 * @param {(element: AnyElement, label: string) => boolean} isAllowed
 */
export function bestNamed(elements, query, sources, isAllowed) {
  let best = null
  let bestRank = Infinity
  for (const [position, element] of elements.entries()) {
    const label = labelOf(element, sources)
    const fit = rankOf(label, query)
    if (fit < 0) continue
    const isNamesake = isCalled(element, query, sources)
    // A label that repeats its name or begins with an id fits no worse. Of equals, one may lie below an overlay.
    const rank = (fit > 0 && isNamesake ? 0.5 : fit) + (isCovered(element) ? 0.25 : 0)
    if (rank >= bestRank) continue
    if (isAllowed(element, label)) {
      if (!isReachable(element)) continue
      best = { element, label, index: position + 1, score: fit > INFLECTED ? fit - INFLECTED : fit }
      bestRank = rank
    } else if (isNamesake && bestRank >= 1 && isReachable(element)) {
      best = null
      bestRank = 1
    }
    if (bestRank === 0) break
  }
  return best && bestRank >= 1 && isNamedElsewhere(query) ? null : best
}

/**
 * Whether exactly that name stands in a web component or a frame, where no action works. Then nothing else is meant by
 * it.
 * @param {string} query @param {ParentNode} within @returns {boolean}
 */
function isNamedElsewhere(query, within = document) {
  return all('*', within).some(element => {
    const inner = element.shadowRoot ?? (element.matches('iframe, frame') ? element.contentDocument : null)
    if (!inner) return false
    const named = all('label, a, button, summary, [aria-label], [placeholder], [role]', inner)
    return (
      named.some(
        part => isVisible(part) && isCalled(part, query, ['aria-label', 'placeholder', 'innerText']),
      ) || isNamedElsewhere(query, inner)
    )
  })
}
