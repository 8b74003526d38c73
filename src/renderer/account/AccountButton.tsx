import { CircleUser, LogIn, LogOut } from 'lucide-react'
import { useStore } from 'zustand'
import { Launcher, useWorkbench } from '../frame'
import { Button, Menu, MenuItem } from '../ui'
import { accountOf } from './accountOf'
import { SignIn } from './SignIn'
import './account.css'

/** Who is signed in, or the way to do it. */
export function AccountButton() {
  const account = accountOf(useWorkbench())
  const { config } = useStore(account.state)
  if (!config) return null
  const { signedIn, signInExpired, userEmail } = config
  return (
    <div className="account">
      {signedIn && !signInExpired ? (
        <Menu
          side="top"
          trigger={
            <Button look="quiet" icon={<CircleUser />}>
              {userEmail || 'Signed in'}
            </Button>
          }
        >
          <MenuItem icon={<LogOut />} onSelect={account.signOut}>
            Sign out
          </MenuItem>
        </Menu>
      ) : (
        <Button look="quiet" icon={<LogIn />} onClick={() => account.showSignIn(true)}>
          {signInExpired ? 'Sign in again' : 'Sign in'}
        </Button>
      )}
    </div>
  )
}

/** In the top bar, as long as nobody is signed in. */
export function SignInChromeButton() {
  const account = accountOf(useWorkbench())
  const isVisible = useStore(account.state, ({ config }) => config?.signedIn === false)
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

export function SignInOverlay() {
  const account = accountOf(useWorkbench())
  const { isSigningIn, isBusy, error } = useStore(account.state)
  return (
    <SignIn
      open={isSigningIn}
      isBusy={isBusy}
      error={error}
      onOpenChange={account.showSignIn}
      onOpenPage={account.openSignInPage}
      onEnterCode={account.enterCode}
    />
  )
}
