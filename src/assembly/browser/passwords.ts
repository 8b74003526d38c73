/** Saved passwords. The keychain isn't asked until the person imports or uses one. */
import { join } from 'node:path'
import { app, dialog, Menu, safeStorage, systemPreferences } from '../../../shell'
import { passwordRequestsFeature } from '../../features/browser/passwordRequests'
import { manageVault } from '../../lib/browser/passwords/manageVault'
import { createPasswordVault } from '../../lib/browser/passwords/passwordVault'
import { createPrivateSignIn } from '../../lib/browser/passwords/privateSignIn'
import type { Page } from '../../lib/security/pages'
import type { Areas } from '..'
import { stripWindowShell } from './stripWindowShell'

export interface BrowserPasswordsArea {
  ownsPrivateSignInContents(page: Page): boolean
}

export function assembleBrowserPasswords({ launch, security, windows }: Areas): BrowserPasswordsArea {
  const vault = createPasswordVault({
    file: join(app.getPath('userData'), 'browser-passwords.v1'),
    storage: safeStorage,
    queueFileOperation: launch.files.queueFileOperation,
  })
  const { signIn, ownsPrivateSignInContents } = createPrivateSignIn(
    { ...stripWindowShell(launch), dialog, Menu, systemPreferences },
    vault,
  )
  passwordRequestsFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    windowOf: windows.windowOf,
    manage: window => manageVault(dialog, vault, window),
    signIn: window =>
      signIn(window, windows.appBrowserWindows.peek(window.webContents)?.getActiveWebContents()),
  })
  return { ownsPrivateSignInContents }
}
