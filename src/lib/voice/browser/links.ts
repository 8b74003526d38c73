/** Addresses that came from a page: checked once more here, then opened or written as Markdown. */
import type { Fields } from '../../base/json/fields'
import { isHttpUrl } from '../../base/text/webAddress'
import { askBrowser, frontAppOf, isSafari } from '../actions/browser/frontTab'
import type { Desktop } from '../actions/desktop'
import { fail } from '../actions/outcome'
import { asText } from '../actions/words'
import { requireBrowser } from './bridge'

const LONGEST_MARKDOWN = 700

/** Normalized. `subject` begins the refusal, which `observed` joins. */
export const addressToCopy = (href: unknown, subject: string, observed: Fields): string =>
  isHttpUrl(href) ? new URL(href).href : fail(`${subject} URL was invalid.`, { observed })

/** As `addressToCopy`, but another scheme has a refusal of its own. */
export function addressToOpen(href: unknown, subject: string, observed: Fields): string {
  if (URL.canParse(asText(href)) && !isHttpUrl(href)) fail(`${subject} protocol was blocked.`, { observed })
  return addressToCopy(href, subject, observed)
}

/** In a new last tab of the front window, which is then shown. */
export async function openInNewTab(desktop: Desktop, url: string): Promise<void> {
  const browser = await frontAppOf(desktop)
  requireBrowser(browser.name)
  const show = isSafari(browser.name) ? 'front.currentTab = tab' : 'front.activeTabIndex = front.tabs.length'
  await askBrowser(desktop, browser, `const tab = browser.Tab({ url })\n  front.tabs.push(tab)\n  ${show}`, {
    url,
  })
}

/** Cuts only the text, down to one character: a cut address would be another address. */
export function markdownLink(text: string, address: string): string {
  const target = `(${address.replaceAll(')', '%29')})`
  let label = ''
  for (const character of text) {
    const longer = label + character.replace(/[\\[\]]/, '\\$&')
    if (label && `[${longer}]${target}`.length > LONGEST_MARKDOWN) break
    label = longer
  }
  return `[${label}]${target}`
}
