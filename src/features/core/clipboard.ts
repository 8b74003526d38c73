import type { MainBridge } from '../../../bridge/main'
import type { PageMessage } from '../../lib/security/pages'

export interface ClipboardNeeds {
  bridge: MainBridge
  clipboard: { writeText(text: string): void }
  isTrustedSender: (message: PageMessage) => boolean
}

export function clipboardFeature({ bridge, clipboard, isTrustedSender }: ClipboardNeeds): void {
  bridge.handle('copyText', ({ text }, message) => {
    // Pages also copy values that aren't text, such as a number from a table.
    const copied = String(text ?? '')
    if (!copied || !isTrustedSender(message)) return false
    clipboard.writeText(copied)
    return true
  })
}
