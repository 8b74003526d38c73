/** Where a text's first, last, previous or next character or word lies, also in an editable region. */
import { clean, tagOf, UNSPACED } from '../page/elements.page.js'
import { PIECES } from './region.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @typedef {[start: number, end: number]} Stretch Empty where there is no such character or word. */
/** @typedef {{ node: Node | null, text: string }} Piece A text, a line break, or with no node the edge of a block. */

/**
 * These replace a piece, which is one character of its own and not white space. A readable piece, such as a mention, is
 * a word too.
 */
const [PICTURE, READABLE_PIECE] = ['\ufffb', '\ufffc']
const WORDS = /\ufffc|[^\s\ufffb\ufffc]+/g

/** @param {string} target */
export const isForward = target => /^(first|next)_/.test(target)

/** Without white space around a word. @param {string} text @param {string} target @returns {Stretch} */
export function stretchAtEdge(text, target) {
  if (target.endsWith('_character'))
    return isForward(target)
      ? [0, [...text.slice(0, 2)][0]?.length ?? 0]
      : [text.length - ([...text.slice(-2)].pop()?.length ?? 0), text.length]
  const found = [...text.matchAll(WORDS)].at(isForward(target) ? 0 : -1)
  if (!found) return [0, 0]
  const [[run], start] = [found, found.index]
  const words = UNSPACED.test(run) ? wordsWithin(run) : [run]
  return isForward(target)
    ? [start, start + (words[0]?.length ?? 0)]
    : [start + run.length - (words.at(-1)?.length ?? 0), start + run.length]
}

/** A mark stays with the word before it, as elsewhere. @param {string} text */
function wordsWithin(text) {
  /** @type {string[]} */
  const words = []
  for (const { segment, isWordLike } of new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text))
    if (isWordLike || words.length === 0) words.push(segment)
    else words.push(words.pop() + segment)
  return words
}

/** Deleting a word takes along the white space on both its sides. @param {string} text @param {string} target @returns {Stretch} */
export function stretchToDelete(text, target) {
  const [start, end] = stretchAtEdge(text, target)
  if (start === end || target.endsWith('_character')) return [start, end]
  return [text.slice(0, start).trimEnd().length, text.length - text.slice(end).trimStart().length]
}

/** From the caret to the far end of the character or word beside it. @param {string} text @param {string} target @param {number} caret @returns {Stretch} */
export function stretchAtCaret(text, target, caret) {
  const [start, end] = stretchAtEdge(isForward(target) ? text.slice(caret) : text.slice(0, caret), target)
  if (start === end) return [caret, caret]
  return isForward(target) ? [caret, caret + end] : [start, caret]
}

/** The text of a region, and where a stretch of it lies among links, styles and images. @param {AnyElement} region */
export function regionText(region) {
  const pieces = [...region.childNodes].flatMap(piecesOf)
  const raw = pieces.map(({ text }) => text).join('')
  // The markup's indentation is not shown, so it can't be the first or last character.
  const shown = region.innerText
  const from = Math.max(0, raw.search(/^[^\S\n]/.test(shown) ? /[^\n]/ : /\S/))
  const text = raw.slice(from, (/[^\S\n]$/.test(shown) ? raw.replace(/\n+$/, '') : raw.trimEnd()).length)

  /** @param {Stretch} stretch */
  function rangeOf([start, end]) {
    const range = document.createRange()
    let [offset, isBegun] = [-from, false]
    for (const { node, text } of pieces) {
      const [first, last] = [Math.max(start - offset, 0), Math.min(end - offset, text.length)]
      offset += text.length
      if (!node || first >= last) continue
      const isText = node instanceof Text
      if (!isBegun) isText ? range.setStart(node, first) : range.setStartBefore(node)
      isText ? range.setEnd(node, last) : range.setEndAfter(node)
      isBegun = true
    }
    return range
  }
  return { text, rangeOf }
}

/** @param {Node} node @returns {Piece[]} */
function piecesOf(node) {
  if (node instanceof Text) return [{ node, text: node.data }]
  if (!(node instanceof Element)) return []
  const { display } = getComputedStyle(node)
  if (display === 'none') return []
  if (tagOf(node) === 'br') return [{ node, text: '\n' }]
  if (node.matches(PIECES)) return [{ node, text: clean(node.textContent) ? READABLE_PIECE : PICTURE }]
  const inner = [...node.childNodes].flatMap(piecesOf)
  const edge = { node: null, text: '\n' }
  return /^(inline|contents)/.test(display) ? inner : [edge, ...inner, edge]
}
