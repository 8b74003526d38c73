import type { Machine } from '../base/machine'
import type { RunProcessCapture } from '../base/process/runProcessCapture'
import { isHttpUrl, validateExternalUrl } from '../base/text/webAddress'

export interface ExternalLinksNeeds {
  /** Opens a link with the person's own program for it. */
  openExternal: (url: string) => Promise<void>
  runProcessCapture: RunProcessCapture
  machine: Machine
}

export type ExternalLinks = ReturnType<typeof createExternalLinks>

/** The one gate through which links leave the application for the person's browser or mail program. */
export function createExternalLinks({ openExternal, runProcessCapture, machine }: ExternalLinksNeeds) {
  async function openOrdinaryExternal(value: unknown): Promise<void> {
    const link = validateExternalUrl(value)
    if (!link) throw new Error('Unsupported external URL.')
    await openExternal(link)
  }

  async function openInChrome(link: string): Promise<boolean> {
    if (machine.platform !== 'darwin' || !isHttpUrl(link)) return false
    return (await runProcessCapture(machine.program('/usr/bin/open'), ['-b', 'com.google.Chrome', link])).ok
  }

  return {
    openOrdinaryExternal,

    /** Answers whether the link was handed on. Without Chrome it opens where every other link does. */
    async openLink(value: unknown, browser?: string): Promise<boolean> {
      const link = validateExternalUrl(value)
      if (!link) return false
      if (browser === 'chrome' && (await openInChrome(link))) return true
      return openOrdinaryExternal(link).then(
        () => true,
        () => false,
      )
    },
  }
}
