/** Reads where the person is on the page and what it shows them. Changes nothing. */
import {
  all,
  attribute,
  clean,
  cut,
  distinctBy,
  firstTextOf,
  focusedElement,
  isSensitive,
  isVisible,
  OWN_TEXT,
  REDACTED,
  redacted,
  shownText,
  tagAndRole,
  tagOf,
  withRole,
} from '../page/elements.page.js'
import {
  ariaLabel,
  HEADINGS,
  headingText,
  LANDMARKS,
  landmarkKind,
  landmarkLabel,
  levelOf,
} from '../page/outline.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */

const TEXT_BLOCKS = `${HEADINGS}, p, li, blockquote, figcaption, summary, label, button, a, td, th, caption,
  ${withRole('heading', 'button', 'link', 'cell', 'columnheader', 'rowheader')}`

const MESSAGES = [
  withRole('alert', 'status', 'log'),
  '[aria-live]:not([aria-live="off"])',
  ...'toast Toast notification Notification alert Alert banner Banner snackbar Snackbar'
    .split(' ')
    .map(word => `[class*="${word}"]`),
  ...['toast', 'alert', 'notification'].map(word => `[data-testid*="${word}"]`),
].join()

export function viewportContext() {
  const heading = nearestToTop(HEADINGS, element => headingText(element) !== '')
  const landmark = nearestToTop(LANDMARKS, element => landmarkKind(element).role !== '')
  const active = focusedElement()
  return {
    ...scrollMeasure(),
    topHeading: heading && {
      level: levelOf(heading.element),
      text: redacted(headingText(heading.element), 160),
      index: heading.index,
    },
    topLandmark: landmark && {
      ...landmarkKind(landmark.element),
      label: redacted(ariaLabel(landmark.element), 160),
      index: landmark.index,
    },
    activeElement: active && {
      ...tagAndRole(active),
      label: redacted(firstTextOf(active, ['aria-label', 'title', 'placeholder', ...OWN_TEXT, 'id']), 120),
    },
  }
}

export function visibleText() {
  /** @type {{ text: string }[]} */
  const blocks = []
  for (const element of all(TEXT_BLOCKS)) {
    const box = element.getBoundingClientRect()
    if (!isInViewVertically(box) || box.right < 0 || box.left > innerWidth || !isVisible(element)) continue
    const text = redacted(firstTextOf(element, [...OWN_TEXT, 'aria-label', 'title']), 220)
    if (text && blocks.every(block => block.text.toLowerCase() !== text.toLowerCase()))
      blocks.push({ ...tagAndRole(element), text })
    if (blocks.length === 20) break
  }
  return { blocks, scrollPercent: scrollMeasure().scrollPercent }
}

/** @param {number} longest */
export function textExcerpt(longest) {
  const root = document.body ?? document.documentElement
  const text = (root.innerText || root.textContent || '')
    .replaceAll('\r', '\n')
    .replace(/[ \t]+(\n?)/g, (spaces, lineFeed) => lineFeed || spaces)
    .replace(/\n{3,}/g, '\n\n')
  return { text: cut(text.trim(), longest) }
}

export function pageSelection() {
  const selection = getSelection()
  const selectedText = selection?.isCollapsed ? '' : clean(selection)
  if (!selection || !selectedText) return { ok: false, error: 'no_browser_page_selection' }
  if (isSensitive(selectedText)) return { ok: false, error: 'sensitive_browser_page_selection' }
  const [anchorTag, focusTag] = [selection.anchorNode, selection.focusNode].map(node => {
    const element = node instanceof Element ? node : node?.parentElement
    return element ? tagOf(element) : ''
  })
  return { ok: true, selectedText, anchorTag, focusTag }
}

export function pageMessages() {
  const shown = all(MESSAGES)
    .filter(isVisible)
    .map(element => ({
      ...tagAndRole(element),
      live: clean(attribute(element, 'aria-live')),
      text: shownText(element),
    }))
    .filter(({ text }) => text)
  const messages = distinctBy(shown, ({ role, live, text }) => JSON.stringify([clean(role), live, text]))
  return {
    messages: messages.slice(0, 12).map(message => ({ ...message, text: redacted(message.text, 220) })),
    redactedCount: messages.filter(({ text }) => isSensitive(text)).length,
  }
}

export function pageLandmarks() {
  const shown = all(LANDMARKS)
    .filter(isVisible)
    .map(element => ({ ...landmarkKind(element), label: redacted(landmarkLabel(element), 140) }))
  const landmarks = distinctBy(shown, JSON.stringify).slice(0, 20)
  const counts = new Map()
  for (const { role, tag } of landmarks) counts.set(role || tag, (counts.get(role || tag) ?? 0) + 1)
  const redactedCount = shown.filter(({ label }) => label === REDACTED).length
  return { landmarks, counts: Object.fromEntries(counts), redactedCount }
}

function scrollMeasure() {
  const { documentElement: root, body } = document
  const offset = Math.max(0, scrollY || root.scrollTop || body?.scrollTop || 0)
  const viewportHeight = innerHeight || root.clientHeight || 1
  const documentHeight = Math.max(root.scrollHeight, body?.scrollHeight ?? 0, viewportHeight)
  const scrollPercent = Math.min(
    100,
    Math.round((offset / Math.max(1, documentHeight - viewportHeight)) * 100),
  )
  return { scrollY: Math.round(offset), viewportHeight, documentHeight, scrollPercent }
}

/** @param {DOMRect} box */
const isInViewVertically = ({ top, bottom }) => bottom >= 0 && top <= innerHeight

/**
 * The element in view that begins nearest to the viewport's top edge.
 * @param {string} selector @param {(element: AnyElement) => boolean} counts
 */
function nearestToTop(selector, counts) {
  const [nearest = null] = all(selector)
    .map((element, position) => ({ element, index: position + 1, box: element.getBoundingClientRect() }))
    .filter(({ element, box }) => isInViewVertically(box) && isVisible(element) && counts(element))
    .sort((one, other) => Math.abs(one.box.top) - Math.abs(other.box.top))
  return nearest
}
