import createPurifier, { type Config, type DOMPurify } from 'dompurify'
import { PICTURE_ORIGIN } from '../../../../../shell/addresses'

const RULES = {
  USE_PROFILES: { html: true, svg: true, svgFilters: true },
  ADD_ATTR: ['contenteditable'],
  FORBID_TAGS: 'script iframe form object embed base meta link style textarea select option'.split(' '),
  FORBID_ATTR: ['srcdoc', 'action', 'formaction', 'form', 'autofocus'],
  RETURN_DOM_FRAGMENT: true,
} satisfies Config

let purifier: DOMPurify | undefined

/** HTML that isn't ours, as nodes that are safe to put into the page. */
export function sanitizeRenderedHtml(html: string): DocumentFragment {
  purifier ??= createPurifier(window)
  const nodes = purifier.sanitize(html, RULES) ?? new DocumentFragment()
  for (const control of nodes.querySelectorAll('input, button'))
    if (!isEditorControl(control)) control.remove()
  return nodes
}

export function isSafeLinkTarget(href: string): boolean {
  purifier ??= createPurifier(window)
  return purifier.isValidAttribute('a', 'href', href)
}

/** For a page that leaves this computer: what leads nowhere from there names the person's folders. */
export function dropLocalAddresses(page: Element): void {
  for (const name of ['href', 'src'])
    for (const each of page.querySelectorAll(`[${name}]`)) {
      const address = each.getAttribute(name)!
      if (!FOR_EVERYBODY.test(address) || address.startsWith(PICTURE_ORIGIN)) each.removeAttribute(name)
    }
}

const FOR_EVERYBODY = /^(?:#|(?:https?|mailto|tel|data):)/i

const isEditorControl = (control: Element) =>
  control.matches('input[type="checkbox"][data-md-task]') ||
  (control.matches('button') && control.getAttributeNames().some(name => name.startsWith('data-md-block-')))
