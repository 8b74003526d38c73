/**
 * Tells whether a dialog or a menu covers the page. Pages that the main process draws above the window step aside
 * then. What covers the window without being a modal dialog marks itself with `data-native-page-overlay`.
 */
import { useSyncExternalStore } from 'react'

const DIALOG = '[aria-modal="true"], dialog[open]'
const OVERLAY = `${DIALOG}, [data-native-page-overlay]`
const OUT_OF_SIGHT = '[hidden], [inert], [aria-hidden="true"]'
const overlayAttributes = ['aria-modal', 'open', 'data-native-page-overlay']

export function useNativePageCovered(isForced = false): boolean {
  const isCovered = useSyncExternalStore(watchOverlays, isPageCovered)
  return isForced || isCovered
}

/** A dialog covers the whole page, anything else only what it lies over. */
export function coversArea(area: Element): boolean {
  const { left, top, right, bottom } = area.getBoundingClientRect()
  return openOverlays().some(overlay => {
    const box = overlay.getBoundingClientRect()
    const overlaps = box.left < right && box.right > left && box.top < bottom && box.bottom > top
    return overlaps || overlay.matches(DIALOG)
  })
}

const openOverlays = () =>
  [...document.querySelectorAll(OVERLAY)].filter(overlay => !overlay.closest(OUT_OF_SIGHT))

const isPageCovered = () => openOverlays().length > 0

function watchOverlays(changed: () => void): () => void {
  // Replies stream into the page all the time: whatever touches no overlay ends here.
  const observer = new MutationObserver(changes => {
    if (changes.some(touchesOverlay)) changed()
  })
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: [...overlayAttributes, 'hidden', 'inert', 'aria-hidden'],
  })
  return () => observer.disconnect()
}

function touchesOverlay({ type, attributeName, target, addedNodes, removedNodes }: MutationRecord): boolean {
  if (type === 'childList') return [...addedNodes, ...removedNodes].some(hasOverlay)
  return overlayAttributes.includes(attributeName ?? '') || hasOverlay(target)
}

const hasOverlay = (node: Node) =>
  node instanceof Element && (node.matches(OVERLAY) || node.querySelector(OVERLAY) !== null)
