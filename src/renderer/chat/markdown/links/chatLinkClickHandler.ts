/** What a press on a link in a chat does. None of them takes the page away. Links elsewhere are left to the page. */
import type { MouseEvent } from 'react'
import type { Bridge } from '../../../../../bridge/page'
import { isMailAddress, isWebAddress, localFilePathFromHref, markdownLinkPath } from './linkTargets'

export const LINK_FAILED = 'This link could not be opened.'

type LinkBridge = Pick<Bridge, 'openLocalFile' | 'browserOpenTab' | 'openExternal'>

export function chatLinkClickHandler(
  bridge: LinkBridge | undefined,
  /** Web pages open in the application's own browser. */
  inApp: boolean,
  onOpenedInApp: () => void,
  onFailure: () => void,
  onDocument?: (path: string, link: HTMLAnchorElement) => void,
) {
  return async function openLink(
    event: Pick<MouseEvent, 'defaultPrevented' | 'button' | 'target' | 'preventDefault'>,
  ) {
    if (event.defaultPrevented || event.button !== 0 || !(event.target instanceof Element)) return
    const link = event.target.closest<HTMLAnchorElement>('a[href]')
    if (!link?.closest('[data-part="agent-chat"], [data-desk-chat]')) return
    const href = link.getAttribute('href') ?? ''
    if (isMailAddress(href)) return
    event.preventDefault()

    const document = markdownLinkPath(href)
    if (document && onDocument) return onDocument(document, link)
    const file = localFilePathFromHref(href)
    if (file) {
      if (!(await succeeds(bridge?.openLocalFile(file)))) onFailure()
    } else if (isWebAddress(href)) {
      if (inApp && (await succeeds(bridge?.browserOpenTab(href)))) onOpenedInApp()
      else if (!(await succeeds(bridge?.openExternal(href, 'chrome')))) onFailure()
    } else onFailure()
  }
}

/** A call that fails is a refusal. */
async function succeeds(answer: Promise<boolean | { ok: boolean }> | undefined): Promise<boolean> {
  try {
    const result = await answer
    return typeof result === 'object' ? result.ok === true : result === true
  } catch {
    return false
  }
}
