/** Reads and operates the controls of a pane, but never one that has changed since it was read, or that is covered. */
import { refuse } from '../../../lib/base/answers'
import type { PaneRequest, PaneResult } from '../../../types'
import {
  controlsIn,
  describeControl,
  isDisabled,
  isOffered,
  isVisible,
  labelOf,
  pageTextOf,
  textAround,
} from './describeControls'
import { fillField } from './fillField'

const LISTED = { controls: 160, options: 25 }

export type PaneControls = ReturnType<typeof createPaneControls>

export function createPaneControls() {
  const prefix = crypto.randomUUID().slice(0, 8)
  const refs = new WeakMap<Element, string>()
  let count = 0
  /** The controls of the last read with their signatures, by reference. */
  const observations = new Map<string, { element: HTMLElement; signature: string }>()

  function observe(element: HTMLElement) {
    const ref = refs.get(element) ?? `${prefix}-${++count}`
    const control = describeControl(element)
    const signature = JSON.stringify(control)
    refs.set(element, ref)
    observations.set(ref, { element, signature })
    return { ref, control, signature }
  }

  function snapshot(root: HTMLElement): PaneResult {
    observations.clear()
    const lines = controlsIn(root)
      .slice(0, LISTED.controls)
      .map(element => {
        const { ref, control } = observe(element)
        const state = isDisabled(element) ? ' (disabled)' : ''
        return `${ref} ${control.role || control.tag} ${control.label}${optionsOf(element)}${state}`
      })
    return { ok: true, text: [root.dataset.appPaneSlug || 'Apps', pageTextOf(root), ...lines].join('\n') }
  }

  function find(root: HTMLElement, ref: string): HTMLElement[] {
    const seen = observations.get(ref)
    if (seen) return [seen.element]
    return controlsIn(root).filter(element => labelOf(element).toLowerCase() === ref.toLowerCase())
  }

  function run(root: HTMLElement, request: Omit<PaneRequest, 'id' | 'pane'>): PaneResult {
    const { action, ref = '', text = '' } = request
    if (action === 'scroll') scroll(root, request.direction === 'up' ? -1 : 1)
    if (action === 'scroll' || action === 'read') return snapshot(root)

    const [element, rival] = find(root, ref)
    if (!element || rival || !root.contains(element) || !isOffered(element) || isDisabled(element))
      return refuse('This control is unavailable or ambiguous. Read the app again.')
    const control = describeControl(element)
    const signature = JSON.stringify(control)
    if ([observations.get(ref)?.signature, request.signature].some(seen => seen && seen !== signature))
      return refuse('This control changed. Read the app again.')

    element.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' })
    if (isCovered(element)) return refuse('Another surface covers this control. Read the app again.')
    if (action === 'describe') return { ok: true, ...observe(element), around: textAround(element, root) }
    if (action === 'click') {
      press(element)
      return { ok: true, text: `Clicked ${control.label}.` }
    }
    const refusal = action === 'fill' ? fillField(element, text) : 'Unknown app control.'
    return refusal ? refuse(refusal) : { ok: true, text: `Filled ${control.label}.` }
  }

  return { snapshot, run, has: (root: HTMLElement, ref: string): boolean => find(root, ref).length > 0 }
}

/** Tabs and menus react when the button goes down, and ignore the click that follows. */
function press(element: HTMLElement): void {
  const fields = { bubbles: true, cancelable: true, pointerType: 'mouse' }
  element.dispatchEvent(new PointerEvent('pointerdown', fields))
  element.dispatchEvent(new MouseEvent('mousedown', fields))
  element.dispatchEvent(new PointerEvent('pointerup', fields))
  element.dispatchEvent(new MouseEvent('mouseup', fields))
  element.click()
}

function optionsOf(element: Element): string {
  if (!(element instanceof HTMLSelectElement)) return ''
  const labels = [...element.options].slice(0, LISTED.options).map(({ label }) => label)
  return ` [${labels.join(', ')}]`
}

function scroll(root: Element, pages: number): void {
  const target = [root, ...root.querySelectorAll('*')].find(
    element =>
      element.scrollHeight - element.clientHeight > 3 &&
      ['auto', 'scroll'].includes(getComputedStyle(element).overflowY) &&
      isVisible(element),
  )
  target?.scrollBy({ top: pages * target.clientHeight, behavior: 'instant' })
}

function isCovered(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect()
  return !element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
}
