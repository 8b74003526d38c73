import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { AuthGate } from './AuthGate'
import { accountOf } from './accountOf'
import { holdMessages } from './holdMessages'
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
    workbench.bridge.onAccountChanged(load)
    // A sign-in also lapses by itself.
    window.addEventListener('focus', load)
    // A window in the background must not go on showing the mail of somebody who has signed out in another.
    const otherWindows = new BroadcastChannel('tarquen:account')
    otherWindows.onmessage = load
    let person = ''
    accountOf(workbench).state.subscribe(({ config }, before) => {
      if (config !== before.config) workbench.bridge.accountShown(config?.accountOwner ?? '')
      const owner = config?.accountOwner || person
      if (person && owner !== person) holdMessages(workbench.chats)
      person = owner
      if (!before.config || before.config.accountSession === config?.accountSession) return
      otherWindows.postMessage('changed')
      void workbench.listActions.followProjects()
    })
  },
}
