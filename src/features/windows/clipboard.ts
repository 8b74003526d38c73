import type { MainBridge } from '../../../bridge/main'
import type { PageMessage } from '../../lib/security/pages'

export interface ClipboardNeeds {
  bridge: MainBridge
  /** Settles, or returns, once the text is written. */
  clipboard: { writeText(text: string): unknown }
  isTrustedSender: (message: PageMessage) => boolean
}

export function clipboardFeature({ bridge, clipboard, isTrustedSender }: ClipboardNeeds): void {
  bridge.handle('copyText', async ({ text }, message) => {
    // Pages also copy values that aren't text, such as a number from a table.
    const copied = String(text ?? '')
    if (!copied || !isTrustedSender(message)) return false
    try {
      await clipboard.writeText(copied)
      return true
    } catch {
      // The page tells the person that copying has failed.
      return false
    }
  })
}
