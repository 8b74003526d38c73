/** A button or link that the person names: focused, told of, pressed, opened or copied, if it is a safe one. */
import { type Fields, numberOf } from '../../../base/json/fields'
import type { Desktop } from '../../actions/desktop'
import { type Done, fail } from '../../actions/outcome'
import { compactVoiceText } from '../../actions/words'
import { askPage, bounded, type PageActions, reasonOf } from '../bridge'
import { copyText } from '../copies'
import { addressToCopy, addressToOpen, markdownLink, openInNewTab } from '../links'
import controls from '../page/controls.page.js?raw'
import { pageCode } from '../pageScript'
import namedControls from './namedControls.page.js?raw'
import { observedControl } from './observedControl'

interface Lookup {
  pageFunction: string
  missing: string
  unparsed: string
  notFound(query: string, page: Fields): string
}

const MATCHED_LINK = 'Matched browser link'
const CONTROL = { missing: 'Missing browser control name.' }
const LINK = {
  missing: 'Missing browser link name.',
  unparsed: 'Could not parse browser link inspection result.',
}

const call = pageCode(controls, namedControls)

export const namedControlActions = {
  focus_browser_named_page_control: focusVoiceBrowserNamedPageControl,
  browser_named_page_control_status: getVoiceBrowserNamedPageControlStatus,
  activate_browser_named_page_control: activateVoiceBrowserNamedPageControl,
  open_browser_named_link_new_tab: openVoiceBrowserNamedLinkNewTab,
  copy_browser_named_link_url: copyVoiceBrowserNamedLinkUrl,
  copy_browser_named_link_markdown: copyVoiceBrowserNamedLinkMarkdown,
} satisfies PageActions

async function focusVoiceBrowserNamedPageControl(desktop: Desktop, payload: Fields): Promise<Done> {
  const { page, match, name } = await lookUp(desktop, payload, {
    ...CONTROL,
    pageFunction: 'focusNamedControl',
    unparsed: 'Could not parse named browser control focus result.',
    notFound: query => `No safe browser control found named ${query}.`,
  })
  return { message: `Focused browser control ${name}.`, observed: { ...match, ...observedControl(page) } }
}

async function getVoiceBrowserNamedPageControlStatus(desktop: Desktop, payload: Fields): Promise<Done> {
  const { page, match, name } = await lookUp(desktop, payload, {
    ...CONTROL,
    pageFunction: 'namedControlStatus',
    unparsed: 'Could not parse named browser control status result.',
    notFound: query => `No safe browser control status found named ${query}.`,
  })
  const observed = {
    ...match,
    ...observedControl(page),
    disabled: page.disabled === true,
    ...bounded(page, { ariaExpanded: 20, ariaPressed: 20, ariaCurrent: 20 }),
  }
  return {
    message: `Browser ${observed.controlKind} ${name} is ${observed.disabled ? 'disabled' : 'available'}.`,
    observed,
  }
}

async function activateVoiceBrowserNamedPageControl(desktop: Desktop, payload: Fields): Promise<Done> {
  const { page, match, name } = await lookUp(desktop, payload, {
    ...CONTROL,
    pageFunction: 'activateNamedControl',
    unparsed: 'Could not parse named browser control activation result.',
    notFound: (query, refusal) =>
      `Could not activate safe browser control named ${query}: ${reasonOf(refusal, 'no matching control')}.`,
  })
  const control = observedControl(page)
  return {
    message: `Activated browser ${control.controlKind} ${name}.`,
    observed: { ...match, ...control, activatedAs: control.controlKind },
  }
}

async function openVoiceBrowserNamedLinkNewTab(desktop: Desktop, payload: Fields): Promise<Done> {
  const { page, match, name, situation } = await lookUp(desktop, payload, {
    ...LINK,
    pageFunction: 'linkToOpen',
    notFound: query => `No safe browser link found named ${query}.`,
  })
  const address = addressToOpen(page.href, MATCHED_LINK, situation)
  await openInNewTab(desktop, address)
  return {
    message: `Opened browser link ${name} in a new tab.`,
    observed: { ...match, hrefPreview: compactVoiceText(address, 160), openedInNewTab: true },
  }
}

async function copyVoiceBrowserNamedLinkUrl(desktop: Desktop, payload: Fields): Promise<Done> {
  const { match, name, linkUrl } = await linkToCopy(desktop, payload, 'URL')
  await desktop.clipboard.writeText(linkUrl)
  return {
    message: `Copied browser link ${name} URL to clipboard.`,
    observed: { ...match, linkUrl, urlCopied: true, urlLength: linkUrl.length },
  }
}

async function copyVoiceBrowserNamedLinkMarkdown(desktop: Desktop, payload: Fields): Promise<Done> {
  const { match, name, linkUrl } = await linkToCopy(desktop, payload, 'Markdown')
  const observed = { ...match, linkUrl, markdownCopied: true }
  return copyText(desktop, markdownLink(name, linkUrl), `Copied browser link ${name} as Markdown.`, observed)
}

async function linkToCopy(desktop: Desktop, payload: Fields, form: string) {
  const { page, match, name, situation } = await lookUp(desktop, payload, {
    ...LINK,
    pageFunction: 'linkToCopy',
    notFound: query => `No safe browser link ${form} found named ${query}.`,
  })
  return { match, name, linkUrl: addressToCopy(page.href, MATCHED_LINK, situation) }
}

async function lookUp(
  desktop: Desktop,
  payload: Fields,
  { pageFunction, missing, unparsed, notFound }: Lookup,
) {
  const query = compactVoiceText(payload.query, 120) || fail(missing)
  const { front, page } = await askPage(desktop, call(pageFunction, query), unparsed)
  const element = bounded(page, { label: 120, tag: 30, role: 30 })
  const situation = { frontApp: front.frontApp, query, label: element.label }
  if (page.ok !== true) fail(notFound(query, page), { observed: situation })
  const match = { ...front, query, ...element, index: numberOf(page.index), matchScore: numberOf(page.score) }
  return { page, match, name: element.label || query, situation }
}
