import { ArrowUpRight } from 'lucide-react'
import type { FormEvent } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../frame'
import { Button, Dialog, TextField } from '../ui'
import { accountOf } from './accountOf'
import './authGate.css'
import { Mark } from './Mark'

/** The sign-in: out to the person's browser, and back with a code. */
export function AuthGate() {
  const account = accountOf(useWorkbench())
  const { signIn, gate, config, takesLinks } = useStore(account.state)
  const { kind, code, error, opens, exchanges } = gate
  const isExchanging = exchanges.length > 0
  function enter(event: FormEvent): void {
    event.preventDefault()
    if (!isExchanging) void account.enterCode(code)
  }
  return (
    <Dialog
      className="account-gate"
      open={signIn !== undefined}
      isUnasked={signIn === 'unasked'}
      onOpenChange={account.showSignIn}
      title={
        kind === 'code'
          ? 'Finish in your browser'
          : config?.signInExpired
            ? 'Welcome back'
            : 'Sign in to Nuvro'
      }
      description={
        kind === 'code'
          ? takesLinks
            ? 'It brings you back here by itself. If it doesn’t, paste the code from its page.'
            : 'Sign in there, then paste the code from its page here.'
          : 'Think in the cloud, connect your mail and calendar, and let your team work while you are away.'
      }
    >
      <Mark />
      {kind === 'code' ? (
        <form onSubmit={enter}>
          <TextField
            label="Sign-in code"
            hidesLabel
            placeholder="Paste your code"
            autoFocus
            autoComplete="off"
            spellCheck={false}
            value={code}
            onChange={({ target }) => account.typeCode(target.value)}
          />
          <Button
            type="submit"
            look="primary"
            size="large"
            busy={isExchanging}
            busyLabel="Signing in…"
            disabled={!code.trim() && !isExchanging}
          >
            Sign in
          </Button>
        </form>
      ) : (
        <Button
          look="primary"
          size="large"
          icon={<ArrowUpRight />}
          busy={opens.length > 0 || isExchanging}
          busyLabel={isExchanging ? 'Signing in…' : 'Opening…'}
          onClick={account.openSignInPage}
        >
          Continue in your browser
        </Button>
      )}
      {error && <p role="alert">{error}</p>}
      {kind === 'code' ? (
        <Button look="quiet" busy={opens.length > 0} busyLabel="Opening…" onClick={account.openSignInPage}>
          Open the sign-in page again
        </Button>
      ) : (
        <Button look="quiet" onClick={account.showCode}>
          I have a code
        </Button>
      )}
    </Dialog>
  )
}
