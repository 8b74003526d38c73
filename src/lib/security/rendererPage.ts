import { isHttpUrl } from '../base/text/webAddress'

export const DEFAULT_DEV_ORIGIN = 'http://localhost:5173'

/**
 * The origin that serves the pages of a development build. Only a web address has one to compare with: every
 * other address shares the origin "null" with blank pages and data: documents.
 */
export const devServerOrigin = (address: string | undefined): string =>
  isHttpUrl(address) ? new URL(address).origin : DEFAULT_DEV_ORIGIN

export interface RendererPageOptions {
  /** What the windows of a packaged build load. */
  pageAddress: string
  /** Set in a development build only. */
  devOrigin?: string
}

/** Tells whether an address is the application's own page. */
export function createRendererPageTest({ pageAddress, devOrigin }: RendererPageOptions) {
  return function isTrustedRendererFrameUrl(address: unknown): boolean {
    if (typeof address !== 'string') return false
    try {
      const url = new URL(address)
      if (devOrigin) return url.origin === devOrigin || url.origin === DEFAULT_DEV_ORIGIN
      return url.origin + url.pathname === pageAddress
    } catch {
      return false
    }
  }
}
