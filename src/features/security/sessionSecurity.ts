/**
 * The rules of the browsing storage that the application's pages share with the tabs of its browser: which policy
 * a response carries, and which permissions a page gets.
 */
import { SANDBOX_POLICY } from '../../lib/security/contentPolicy'
import { type Page, type PageWindow, windowOfPage } from '../../lib/security/pages'
import type { Neighbours } from './neighbours'

const GRANTED_TO_OWN_PAGE = ['media', 'fullscreen']

interface PermissionDetails {
  isMainFrame?: boolean
  requestingUrl?: string
}

interface Response {
  url: string
  webContentsId?: number
  responseHeaders?: Record<string, string[]>
}

export interface BrowsingStorage {
  webRequest: {
    onHeadersReceived(
      listener: (
        response: Response,
        pass: (changed: { responseHeaders?: Record<string, string[]> }) => void,
      ) => void,
    ): void
  }
  setPermissionRequestHandler(
    handler: (
      page: Page,
      permission: string,
      answer: (granted: boolean) => void,
      details: PermissionDetails,
    ) => void,
  ): void
  setPermissionCheckHandler(
    handler: (page: Page | null, permission: string, origin: string, details: PermissionDetails) => boolean,
  ): void
}

export interface SessionSecurityNeeds {
  session: BrowsingStorage
  windows: () => readonly PageWindow[]
  isTrustedRendererFrameUrl: (address: unknown) => boolean
  buildCspHeader: () => string
  browser: Neighbours['browser']
}

export function configureSessionSecurity({
  session,
  windows,
  isTrustedRendererFrameUrl,
  buildCspHeader,
  browser,
}: SessionSecurityNeeds): void {
  session.webRequest.onHeadersReceived(({ url, webContentsId, responseHeaders }, pass) => {
    if (isSandboxDocument(url)) return pass({ responseHeaders: withPolicy(responseHeaders, SANDBOX_POLICY) })
    const page = windowOfPage(windows(), webContentsId)?.webContents
    // The response's own address counts: at a window's first load its page doesn't have one yet.
    const isOwnPage = page && !browser.isInAppBrowserWebContents(page) && isTrustedRendererFrameUrl(url)
    pass({ responseHeaders: isOwnPage ? withPolicy(responseHeaders, buildCspHeader()) : responseHeaders })
  })

  session.setPermissionRequestHandler((page, permission, answer, details) => {
    if (browser.permissionGate.handle(page, permission, answer, details)) return
    answer(GRANTED_TO_OWN_PAGE.includes(permission) && isOwnMainFrame(page, details))
  })

  session.setPermissionCheckHandler((page, permission, _origin, details) => {
    if (!page) return false
    if (browser.permissionGate.isGranted(page, permission, details)) return true
    return permission === 'media' && isOwnMainFrame(page, details)
  })

  /** It lies beside the application's own page. */
  function isSandboxDocument(url: string): boolean {
    return (
      url.endsWith('/sandbox.html') && isTrustedRendererFrameUrl(url.replace(/sandbox\.html$/, 'index.html'))
    )
  }

  /** The application's own page asks, not a frame in it and not another site's page in its window. */
  function isOwnMainFrame(page: Page, { isMainFrame, requestingUrl }: PermissionDetails): boolean {
    return (
      !page.isDestroyed() &&
      !browser.isInAppBrowserWebContents(page) &&
      isMainFrame === true &&
      isTrustedRendererFrameUrl(requestingUrl) &&
      !!windowOfPage(windows(), page.id) &&
      isTrustedRendererFrameUrl(page.getURL())
    )
  }
}

function withPolicy(headers: Record<string, string[]> = {}, policy: string): Record<string, string[]> {
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-security-policy')
  return { ...Object.fromEntries(others), 'Content-Security-Policy': [policy] }
}
