/** Describes a pane for an agent. Fields with secrets are never listed, read or used. */

import { collapseSpaces, lineStart } from '../../../lib/base/text/plainText'
import type { PaneControl } from '../../../types'

const CONTROLS =
  'button, a[href], input, select, textarea, [role=button], [role=tab], [role=switch], [role=checkbox], [role=option]'
const FIELDS = 'input, select, textarea'
const HIDDEN = '[hidden], [inert], [aria-hidden=true]'
const SECRET_INPUTS = 'input[type=password], input[type=file], input[type=hidden]'
const SECRET_WORDS = /password|one-time-code|cc-|token|secret|api[-_ ]?key/i
const LONGEST = { label: 180, around: 400, text: 4000 }

export const controlsIn = (root: Element): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>(CONTROLS)].filter(isOffered)

export const isOffered = (element: Element): boolean => isVisible(element) && !isSecure(element)

export const isDisabled = (element: Element): boolean => element.matches(':disabled, [aria-disabled=true]')

export const isVisible = (element: Element): boolean =>
  !element.closest(HIDDEN) &&
  element.getClientRects().length > 0 &&
  getComputedStyle(element).visibility === 'visible'

export function describeControl(element: HTMLElement): PaneControl {
  const form = element.closest('form')
  const buttons = [...(form?.querySelectorAll('button, input[type=submit]') ?? [])]
  return {
    tag: element.localName,
    type: element.getAttribute('type') ?? '',
    role: element.getAttribute('role') ?? '',
    label: labelOf(element),
    extra: attributesOf(element, 'id', 'name', 'title', 'formaction'),
    href: element instanceof HTMLAnchorElement ? element.href : '',
    isField:
      element.matches(FIELDS) &&
      !element.matches('[type=button], [type=submit], [type=checkbox], [type=radio]'),
    inForm: form !== null,
    isSubmit: form !== null && element.matches('[type=submit], button:not([type])'),
    searchForm: form?.getAttribute('role') === 'search',
    formText: form ? [attributesOf(form, 'id', 'action'), ...buttons.map(labelOf)].join(' ') : '',
  }
}

/** Never includes text typed into a field. */
export function labelOf(element: Element): string {
  const isField = element.matches(FIELDS)
  const namedBy = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? []
  const labels = isField ? [...((element as HTMLInputElement).labels ?? [])] : []
  const candidates = [
    element.getAttribute('aria-label'),
    namedBy.map(id => document.getElementById(id)?.textContent).join(' '),
    labels.map(label => label.querySelector('span')?.textContent || ownTextOf(label)).join(' '),
    element.getAttribute('title'),
    element.getAttribute('placeholder'),
    // biome-ignore lint/performance/useDomNodeTextContent: as it is drawn, since a button also holds its hidden busy label
    isField ? element.getAttribute('name') : ((element as HTMLElement).innerText ?? element.textContent),
  ]
  return (candidates.map(collapseSpaces).find(Boolean) ?? '').slice(0, LONGEST.label)
}

export function pageTextOf(root: Element, isLeftOut = isUnread): string {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, node => {
    if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT
    return isLeftOut(node) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
  })
  let text = ''
  while (text.length < LONGEST.text && walker.nextNode())
    text += ` ${collapseSpaces(walker.currentNode.textContent)}`
  return lineStart(text, LONGEST.text)
}

/**
 * The text of the smallest part around the control that has more than controls, such as the question for a "Yes"
 * button.
 */
export function textAround(element: Element, root: Element): string {
  for (let part = element.parentElement; part && root.contains(part); part = part.parentElement) {
    const text = pageTextOf(part, node => node.matches(CONTROLS) || isUnread(node))
    if (text) return lineStart(text, LONGEST.around)
  }
  return ''
}

function isUnread(element: Element): boolean {
  if (element.matches(`script, style, ${FIELDS}, ${HIDDEN}`) || isSecure(element)) return true
  const { display, visibility } = getComputedStyle(element)
  return display === 'none' || visibility === 'hidden'
}

function isSecure(element: Element): boolean {
  const names = attributesOf(element, 'autocomplete', 'name', 'id', 'aria-label', 'placeholder')
  return (
    element.matches(SECRET_INPUTS) ||
    SECRET_WORDS.test(`${names} ${element.closest('label')?.textContent ?? ''}`)
  )
}

const attributesOf = (element: Element, ...names: string[]): string =>
  names.map(name => element.getAttribute(name) ?? '').join(' ')

const ownTextOf = ({ childNodes }: Element): string =>
  [...childNodes].map(node => (node instanceof Text ? node.data : '')).join(' ')
