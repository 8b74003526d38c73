import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { AuthGate } from './AuthGate'
import { accountOf } from './accountOf'
import { ProfileMenu } from './ProfileMenu'
import { ProfileDialog } from './profile/ProfileDialog'
import { SignInChromeButton } from './SignInChromeButton'

export const contribution: Contribution = {
  topBarItems: [SignInChromeButton],
  sidebarItems: [ProfileMenu],
  overlays: [AuthGate, ProfileDialog],
  settings: [settingsBlock('account', async () => (await import('./AccountSettings')).AccountSettings)],

  chatHooks: workbench => ({
    receiptActions: { 'sign-in': async () => accountOf(workbench).showSignIn(true) },
  }),

  start(workbench) {
    // Chats with the engines on this computer need no account.
    const load = () =>
      void accountOf(workbench)
        .load()
        .catch(() => {})
    load()
    // People sign in in other windows too.
    window.addEventListener('focus', load)
  },
}
