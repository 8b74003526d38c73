import { succeeds } from '../base/async/outcomes'
import { isHttpUrl, validateExternalUrl } from '../base/text/webAddress'

const CHROME = { macApplication: 'com.google.Chrome' }

export interface ExternalLinksNeeds {
  /** Opens a link with the person's own program for it, or on a Mac with the one that is named. */
  openExternal: (url: string, options?: { macApplication?: string }) => Promise<void>
}

export type ExternalLinks = ReturnType<typeof createExternalLinks>

/** The one gate through which links leave the application for the person's browser or mail program. */
export function createExternalLinks({ openExternal }: ExternalLinksNeeds) {
  async function openOrdinaryExternal(value: unknown): Promise<void> {
    const link = validateExternalUrl(value)
    if (!link) throw new Error('Unsupported external URL.')
    await openExternal(link)
  }

  return {
    openOrdinaryExternal,

    /** Answers whether the link was handed on. Without Chrome it opens where every other link does. */
    async openLink(value: unknown, browser?: string): Promise<boolean> {
      const link = validateExternalUrl(value)
      if (!link) return false
      const isInChrome =
        browser === 'chrome' && isHttpUrl(link) && (await succeeds(openExternal(link, CHROME)))
      return isInChrome || succeeds(openExternal(link))
    },
  }
}
