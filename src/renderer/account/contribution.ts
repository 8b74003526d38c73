import type { Contribution } from '../frame'
import { AccountButton, SignInChromeButton, SignInOverlay } from './AccountButton'
import { accountOf } from './accountOf'

export const contribution: Contribution = {
  topBarItems: [SignInChromeButton],
  overlays: [SignInOverlay],
  sidebarItems: [AccountButton],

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
