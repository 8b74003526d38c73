/** What the browser tells of its tabs without a script in the page: their titles and addresses. */
import { finiteNumber, listOf, recordOf, textOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import {
  askBrowser,
  type FrontApp,
  frontAppOf,
  isSafari,
  readFrontTab,
  tabAddress,
} from '../../actions/browser/frontTab'
import type { Desktop } from '../../actions/desktop'
import { type Done, fail } from '../../actions/outcome'
import { compactVoiceText, joinLines } from '../../actions/words'
import { type PageActions, requireBrowser } from '../bridge'
import { copyText, pageText } from '../copies'
import { addressToOpen, markdownLink, openInNewTab } from '../links'

const NO_URL = 'No supported browser URL to copy.'

export const tabActions = {
  copy_browser_url: copyVoiceBrowserUrl,
  copy_browser_context: copyVoiceBrowserContext,
  copy_browser_markdown_link: copyVoiceBrowserMarkdownLink,
  duplicate_browser_tab: duplicateVoiceBrowserTab,
  browser_tabs_status: getVoiceBrowserTabsStatus,
  copy_browser_tabs_summary: copyVoiceBrowserTabsSummary,
} satisfies PageActions

async function copyVoiceBrowserUrl(desktop: Desktop): Promise<Done> {
  const { front, wholeUrl } = await readFrontTab(desktop)
  await desktop.clipboard.writeText(wholeUrl || fail(NO_URL))
  return { message: 'Copied current page URL.', observed: front }
}

async function copyVoiceBrowserContext(desktop: Desktop): Promise<Done> {
  const { front, wholeUrl } = await readFrontTab(desktop)
  // Never cuts: titles are short already, and a cut would spoil the address.
  const text = pageText({ ...front, url: wholeUrl }, [], Number.POSITIVE_INFINITY)
  if (!text) fail('No supported browser page context to copy.')
  return copyText(desktop, text, 'Copied current page context.', front)
}

async function copyVoiceBrowserMarkdownLink(desktop: Desktop): Promise<Done> {
  const { front, wholeUrl } = await readFrontTab(desktop)
  const link = markdownLink(front.title || front.url, wholeUrl || fail(NO_URL))
  return copyText(desktop, link, 'Copied current page Markdown link.', front)
}

async function duplicateVoiceBrowserTab(desktop: Desktop): Promise<Done> {
  const { front, wholeUrl } = await readFrontTab(desktop)
  const { frontApp, url } = front
  requireBrowser(frontApp)
  const address = addressToOpen(
    wholeUrl,
    'Current browser tab',
    URL.canParse(wholeUrl) ? { frontApp, url } : { frontApp },
  )
  await openInNewTab(desktop, address)
  return {
    message: 'Opened current page in a new tab.',
    observed: { ...front, url: address, openedInNewTab: true, duplicatedCurrentTab: true },
  }
}

async function getVoiceBrowserTabsStatus(desktop: Desktop): Promise<Done> {
  const { observed } = await readVoiceBrowserTabsSummary(desktop)
  const spoken = observed.tabs
    .slice(0, 5)
    .map(
      ({ index, active, title, url }) =>
        `${active ? 'active ' : ''}${index}. ${compactVoiceText(title || url, 90)}`,
    )
  return {
    message: `${observed.count} browser tabs open. ${spoken.join('; ')}`,
    observed: { ...observed, spokenCount: spoken.length },
  }
}

async function copyVoiceBrowserTabsSummary(desktop: Desktop): Promise<Done> {
  const { text, observed } = await readVoiceBrowserTabsSummary(desktop)
  return copyText(desktop, text, `Copied ${observed.shown} browser tab summaries.`, observed)
}

async function readVoiceBrowserTabsSummary(desktop: Desktop) {
  desktop.mac.require('Browser tab summary requires macOS.')
  const browser = await frontAppOf(desktop)
  const frontApp = browser.name
  requireBrowser(frontApp)
  const { count, activeIndex, tabs } = await listTabs(desktop, browser)
  if (tabs.length === 0) fail('No browser tabs to copy.')

  const lines = tabs.map(
    ({ index, active, title, url }) =>
      `${active ? '*' : '-'} ${index}. ${[title, url].filter(Boolean).join(' - ')}`,
  )
  const text = joinLines([`Browser tabs (${frontApp}): ${count}`, ...lines], 1800)
  return {
    text,
    observed: { frontApp, count, shown: tabs.length, activeIndex, tabs, characterCount: text.length },
  }
}

async function listTabs(desktop: Desktop, browser: FrontApp) {
  const [place, name] = isSafari(browser.name)
    ? ['currentTab.index()', 'name']
    : ['activeTabIndex()', 'title']
  const listing = await askBrowser(
    desktop,
    browser,
    `return JSON.stringify({ active: front.${place}, titles: front.tabs.${name}(), urls: front.tabs.url() })`,
  )
  const { active, titles, urls } = recordOf(jsonOf(listing))
  const activeIndex = finiteNumber(active)
  const all = listOf(titles).map((title, position) => ({
    index: position + 1,
    active: position + 1 === activeIndex,
    title: compactVoiceText(title, 120),
    url: compactVoiceText(tabAddress(textOf(listOf(urls)[position])), 180),
  }))
  const tabs = all.filter(({ title, url }) => title || url).slice(0, 12)
  return { count: all.length, activeIndex, tabs }
}
