/**
 * The limits of every page that the shell creates: it opens no window and doesn't leave the application's own page.
 * Ordinary links go to the person's own browser.
 */

import { isHttpUrl, validateExternalUrl } from '../../lib/base/text/webAddress'
import type { Page } from '../../lib/security/pages'
import type { Neighbours } from './neighbours'

interface Preventable {
  preventDefault(): void
}

export interface NewPage extends Page {
  setWindowOpenHandler(handler: (wanted: WantedWindow) => { action: 'deny' }): void
  on(
    event: 'will-navigate' | 'will-redirect',
    listener: (event: Preventable, address: string) => void,
  ): unknown
  on(
    event: 'console-message',
    listener: (event: { level: string; message: string; sourceId: string; lineNumber: number }) => void,
  ): unknown
  on(
    event: 'render-process-gone',
    listener: (event: unknown, details: { reason?: string; exitCode?: number }) => void,
  ): unknown
  on(
    event: 'did-fail-load',
    listener: (event: unknown, code: number, description: string, address: string) => void,
  ): unknown
}

interface WantedWindow {
  url: string
  referrer?: { url: string }
}

export interface PageHardeningNeeds {
  isTrustedRendererFrameUrl: (address: unknown) => boolean
  openOrdinaryExternal: (address: string) => Promise<unknown>
  browser: Neighbours['browser']
  orb: Neighbours['orb']
  /** Prints what the pages report; set in a development build only. */
  print?: (line: string) => void
}

export function createPageHardening({
  isTrustedRendererFrameUrl,
  openOrdinaryExternal,
  browser,
  orb,
  print,
}: PageHardeningNeeds) {
  async function openOutside(page: Page, address: string, isPdfLink = false): Promise<void> {
    if (orb.handlesExternal(page, address)) return
    const link = validateExternalUrl(address)
    if (!link) return
    try {
      if (isPdfLink && (await browser.openPdfLinkInBrowser(page, link))) return
    } catch {
      // The PDF opens like every other link.
    }
    await openOrdinaryExternal(link).catch(() => {})
  }

  function reportProblems(page: NewPage, print: (line: string) => void): void {
    page.on('console-message', ({ level, message, sourceId, lineNumber }) => {
      if (browser.ownsPrivateSignInContents(page)) return
      print(`[renderer:${level}] ${message} (${sourceId}:${lineNumber})`)
    })
    page.on('render-process-gone', (_event, { reason = 'unknown', exitCode = 'unknown' }) =>
      print(`[renderer:gone] ${reason} exitCode=${exitCode}`),
    )
    page.on('did-fail-load', (_event, code, description, address) => {
      if (browser.ownsPrivateSignInContents(page)) return
      print(`[renderer:load-failed] ${code} ${description} ${address ?? ''}`)
    })
  }

  return function hardenWebContents(page: NewPage): void {
    if (print) reportProblems(page, print)

    page.setWindowOpenHandler(wanted => {
      openOutside(page, wanted.url, isPdfFrameLink(wanted))
      return { action: 'deny' }
    })

    const keepOnOwnPage = (event: Preventable, address: string) => {
      // Asked now and not when the page was made: a browser's page becomes known as its own only afterwards.
      if (browser.isInAppBrowserWebContents(page)) return
      if (isTrustedRendererFrameUrl(address) || orb.allowsNavigation(page, address)) return
      event.preventDefault()
      openOutside(page, address)
    }
    page.on('will-navigate', keepOnOwnPage)
    page.on('will-redirect', keepOnOwnPage)
  }
}

/** A link clicked inside the PDF viewer, which shows its document from a blob: address. */
const isPdfFrameLink = ({ url, referrer }: WantedWindow): boolean =>
  isHttpUrl(url) && !!referrer?.url.startsWith('blob:')
