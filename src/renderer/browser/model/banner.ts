import { MAX_TABS } from '../../../lib/browser/limits'

/** The last failure: of an address, a new tab, or another action on a tab. */
export interface Banner {
  kind: 'none' | 'nav' | 'open' | 'action'
  reason?: string
}

export function browserBannerText({ kind, reason }: Banner): string | null {
  if (kind === 'none') return null
  if (kind === 'open')
    return reason === 'tab_cap'
      ? `Couldn't open more than ${MAX_TABS} tabs. Close one and try again.`
      : "Couldn't open a new tab. Try again."
  if (reason === 'no_tab') return 'That tab closed. Open a new tab and try again.'
  if (kind === 'nav')
    return reason === 'local_path'
      ? "Can't open a file path here. Open it from Files instead."
      : "Couldn't open that address. Check it and try again."
  if (reason === 'unsupported') return "This page doesn't support that action."
  if (reason === 'missing') return 'That file was moved or deleted.'
  if (reason === 'bookmark_cap') return 'There is no room for another bookmark. Remove one and try again.'
  return "That action didn't go through. Try again."
}
