/** Reads a screen as a person sees it: what is visible, its names, and its position. */
import { all, buttonLabelled, enabled, one, oneLine } from './steps.page.js'

/** @param {Element | null | undefined} element @returns {boolean} */
export function isVisible(element) {
  // The content of a closed disclosure still has a box.
  if (!element?.checkVisibility()) return false
  const { width, height } = element.getBoundingClientRect()
  const { visibility, display } = getComputedStyle(element)
  return width > 0 && height > 0 && visibility !== 'hidden' && display !== 'none'
}

/** Also false for an element that has faded out. @param {Element | null | undefined} element */
export const isPainted = element =>
  Boolean(element && isVisible(element) && getComputedStyle(element).opacity !== '0')

/** @param {string} selector */
export const allVisible = selector => all(selector).filter(isVisible)

/** @param {string} selector @param {ParentNode} root */
export const allPainted = (selector, root = document) => all(selector, root).filter(isPainted)

/** The text without hidden or collapsed parts. @param {HTMLElement | null | undefined} element */
export const shownText = element => oneLine(element?.innerText)

/** @param {Element | null | undefined} element */
export const textOf = element => oneLine(element?.textContent)

/** @param {Element} element */
export const labelOf = element =>
  textOf(element) || oneLine(element.getAttribute('aria-label')) || oneLine(element.getAttribute('title'))

/** @param {RegExp} label */
export const visibleButton = (label, isSeen = isVisible) =>
  all('button').find(button => label.test(labelOf(button)) && isSeen(button))

/** Returns whether there was something to click. @param {HTMLElement | null | undefined} control */
export function press(control) {
  const available = enabled(control)
  available?.click()
  return available !== null
}

/** @param {string} key @param {{ metaKey?: boolean, target?: EventTarget }} [how] */
export function pressKey(key, { metaKey = false, target = document } = {}) {
  target.dispatchEvent(new KeyboardEvent('keydown', { key, metaKey, bubbles: true, cancelable: true }))
}

export const pressSettingsKey = () => pressKey(',', { metaKey: true })

/** @param {string} key */
export const navButton = key => one(`button[data-sidebar-nav="${key}"]`)

export const teamButton = () => navButton('team') ?? visibleButton(/^Team$/i) ?? buttonLabelled('Team')

export const taskSurface = () => one('[data-task-surface-mode]')

export const commandInput = () => one('input[placeholder="Search chats, projects, actions..."]')

/** In whole pixels. @param {Element | null | undefined} element @returns {import('./boxes').Rect | null} */
export function rectOf(element) {
  if (!element) return null
  const box = element.getBoundingClientRect()
  const { round } = Math
  return {
    left: round(box.left),
    top: round(box.top),
    right: round(box.right),
    bottom: round(box.bottom),
    width: round(box.width),
    height: round(box.height),
  }
}

export const viewport = () => ({ width: innerWidth, height: innerHeight })

export const pageWidths = () => ({
  documentWidth: Math.max(document.documentElement.scrollWidth, document.body.scrollWidth),
  viewportWidth: innerWidth,
})

/** @param {Element} element */
export const overflows = element => element.scrollWidth > element.clientWidth + 2
