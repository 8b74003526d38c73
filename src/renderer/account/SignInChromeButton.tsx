import { CircleUser } from 'lucide-react'
import { useStore } from 'zustand'
import { Launcher, useWorkbench } from '../frame'
import { isSignedIn } from './account'
import { accountOf } from './accountOf'

/** In the top bar, as long as nobody is signed in. */
export function SignInChromeButton() {
  const account = accountOf(useWorkbench())
  const isVisible = useStore(account.state, ({ config }) => config !== undefined && !isSignedIn(config))
  if (!isVisible) return null
  return (
    <Launcher
      label="Sign in"
      look="primary"
      icon={<CircleUser />}
      data-sign-in-chrome="true"
      onClick={() => account.showSignIn(true)}
    />
  )
}
