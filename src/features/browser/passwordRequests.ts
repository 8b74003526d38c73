/** A page may only start the shell's own dialogs, and only while the person looks at it. It learns nothing from them. */
import type { MainBridge } from '../../../bridge/main'
import type { BrowserWindow } from '../../../shell'
import type { PageMessage } from '../../lib/security/pages'
import type { IsTrustedSender } from '../../lib/security/trustedSender'

export interface PasswordRequestsNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  windowOf(message: PageMessage): BrowserWindow | null
  manage(window: BrowserWindow): Promise<void>
  signIn(window: BrowserWindow): Promise<void>
}

export function passwordRequestsFeature(needs: PasswordRequestsNeeds): void {
  const { bridge, isTrustedSender, windowOf, manage, signIn } = needs

  const passwordAction =
    (action: (window: BrowserWindow) => Promise<void>) => async (_nothing: unknown, message: PageMessage) => {
      const window = windowOf(message)
      if (!isTrustedSender(message) || !window?.isVisible() || !window.isFocused()) return { ok: false }
      try {
        await action(window)
        return { ok: true }
      } catch {
        return { ok: false }
      }
    }

  bridge.handle('browserImportChromePasswords', passwordAction(manage))
  bridge.handle('browserPrivateSignIn', passwordAction(signIn))
}
