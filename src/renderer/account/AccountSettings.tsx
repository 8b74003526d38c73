import { CircleUser } from 'lucide-react'
import { useStore } from 'zustand'
import { useWorkbench } from '../frame'
import { Group, Note, Row, useStatusActions } from '../settings'
import { Button } from '../ui'
import { isSignedIn } from './account'
import { accountOf } from './accountOf'

export function AccountSettings() {
  const account = accountOf(useWorkbench())
  const config = useStore(account.state, state => state.config)
  const { isBusy, error, act } = useStatusActions()
  const isIn = isSignedIn(config)
  const standing = config?.signInExpired
    ? 'Your sign-in has expired.'
    : 'Engines on this computer work without an account.'
  return (
    <Group title="Nuvro account">
      <Row
        icon={<CircleUser />}
        title={config?.userEmail || (isIn ? 'Signed in' : 'Not signed in')}
        detail={isIn ? 'Signed in on this computer' : standing}
        controls={
          isIn ? (
            <>
              <Button look="quiet" onClick={() => account.showProfile(true)}>
                View profile
              </Button>
              <Button
                busy={isBusy}
                busyLabel="Signing out…"
                onClick={() => act(account.signOut, 'Could not sign out. Try again.')}
              >
                Sign out
              </Button>
            </>
          ) : (
            <Button look="primary" onClick={() => account.showSignIn(true)}>
              Sign in
            </Button>
          )
        }
      />
      <Note tone="danger">{error}</Note>
    </Group>
  )
}
