/** Telling of the focused button or link, pressing or following it, and copying or opening its address. */
import type { Desktop } from '../../actions/desktop'
import { fail } from '../../actions/outcome'
import { compactVoiceText } from '../../actions/words'
import type { PageAction, PageActions } from '../bridge'
import { observedControl } from '../controls/observedControl'
import { addressToCopy, addressToOpen, markdownLink, openInNewTab } from '../links'
import { type FieldRequest, fieldScript, flagsIn, sentence } from './askField'
import focusedControl from './focusedControl.page.js?raw'

const ask = fieldScript(focusedControl)

const getVoiceBrowserFocusedPageControlStatus: PageAction = async desktop => {
  const { front, page, name, observed } = await ask(desktop, {
    run: ['readControl'],
    rule: { label: 'control', codes: { none: 'no_focused_control' } },
    unparsed: 'Could not parse focused browser control status.',
  })
  if (!page.active)
    return { message: 'No browser control is focused.', observed: { ...front, active: false } }
  if (page.safe !== true)
    fail('Focused browser control is not safe for the direct voice bridge.', {
      observed: { ...observed, ...flagsIn(page, 'active', 'unsafe') },
    })
  const control = observedControl(page)
  return {
    message: `Focused browser ${control.controlKind} ${name || 'unnamed control'} is ${page.disabled ? 'disabled' : 'available'}.`,
    observed: {
      ...front,
      ...control,
      ...flagsIn(page, 'active', 'disabled'),
      ariaExpanded: compactVoiceText(page.expanded, 20),
      ariaPressed: compactVoiceText(page.pressed, 20),
      ariaCurrent: compactVoiceText(page.current, 20),
    },
  }
}

const activateVoiceBrowserFocusedControl: PageAction = async desktop => {
  const { page, name, observed } = await ask(desktop, {
    run: ['activateControl'],
    rule: {
      set: 'control',
      label: 'control',
      mustBe: 'enabled',
      blockedBy: 'control',
      codes: {
        none: 'no_active_control',
        unsupported: 'active_element_not_activatable',
        locked: 'control_disabled',
        unsafe: 'active_control_label_blocked',
        invalid: 'active_link_url_invalid',
        protocol: 'active_link_protocol_blocked',
      },
    },
    unparsed: 'Could not parse focused browser control activation result.',
    refusal: code => `Could not activate focused browser control: ${code}.`,
    noCode: 'unsupported control',
  })
  const activatedAs = compactVoiceText(page.activatedAs, 30)
  return {
    message: sentence('Activated focused browser', activatedAs || 'control', name),
    observed: { ...observed, activatedAs, hrefPreview: compactVoiceText(page.href, 160) },
  }
}

const copyVoiceBrowserFocusedLinkUrl: PageAction = async desktop => {
  const link = await linkToCopy(desktop)
  await desktop.clipboard.writeText(link.linkUrl)
  return { message: sentence('Copied focused browser link', link.label, 'URL to clipboard'), observed: link }
}

const copyVoiceBrowserFocusedLinkMarkdown: PageAction = async desktop => {
  const link = await linkToCopy(desktop)
  const markdown = markdownLink(link.label || link.linkUrl, link.linkUrl)
  await desktop.clipboard.writeText(markdown)
  return {
    message: sentence('Copied focused browser link', link.label, 'as Markdown'),
    observed: { ...link, markdownCopied: true, characterCount: markdown.length },
  }
}

const openVoiceBrowserFocusedLinkNewTab: PageAction = async desktop => {
  const { address, link } = await focusedLink(desktop, addressToOpen, {
    rule: {
      codes: {
        none: 'no_focused_link_new_tab',
        unsafe: 'focused_link_new_tab_unsafe',
        protocol: 'focused_link_new_tab_protocol_blocked',
        invalid: 'focused_link_new_tab_invalid_url',
      },
    },
    refusal: code => `No safe focused browser link found for new tab: ${code}.`,
  })
  await openInNewTab(desktop, address)
  return {
    message: sentence('Opened focused browser link', link.label, 'in a new tab'),
    observed: { ...link, hrefPreview: compactVoiceText(address, 160), openedInNewTab: true },
  }
}

export const focusedControlActions = {
  browser_focused_page_control_status: getVoiceBrowserFocusedPageControlStatus,
  activate_browser_focused_control: activateVoiceBrowserFocusedControl,
  copy_browser_focused_link_url: copyVoiceBrowserFocusedLinkUrl,
  copy_browser_focused_link_markdown: copyVoiceBrowserFocusedLinkMarkdown,
  open_browser_focused_link_new_tab: openVoiceBrowserFocusedLinkNewTab,
} satisfies PageActions

async function linkToCopy(desktop: Desktop) {
  const { address, link } = await focusedLink(desktop, addressToCopy, {
    rule: {
      codes: {
        none: 'no_focused_link',
        unsafe: 'focused_link_unsafe',
        protocol: 'focused_link_protocol_blocked',
        invalid: 'focused_link_invalid_url',
      },
    },
    refusal: code => `No safe focused browser link URL found: ${code}.`,
  })
  return { ...link, linkUrl: address, urlCopied: true, urlLength: address.length }
}

async function focusedLink(
  desktop: Desktop,
  checked: typeof addressToCopy,
  { rule, refusal }: Pick<FieldRequest, 'rule' | 'refusal'>,
) {
  const { front, page, observed } = await ask(desktop, {
    run: ['readLink'],
    rule: { ...rule, set: 'link', label: 'link', blockedBy: 'field' },
    unparsed: 'Could not parse focused browser link result.',
    refusal,
    noCode: 'no focused link',
  })
  const { label, tag, role } = observed
  const address = checked(page.href, 'Focused browser link', { frontApp: front.frontApp, label })
  return { address, link: { ...front, label, tag, role } }
}
