import { type FormEvent, useState } from 'react'
import { Button, Dialog, TextField } from '../ui'

interface SignInProps {
  open: boolean
  isBusy: boolean
  error: string
  onOpenChange: (open: boolean) => void
  onOpenPage: () => void
  onEnterCode: (code: string) => void
}

export function SignIn({ open, isBusy, error, onOpenChange, onOpenPage, onEnterCode }: SignInProps) {
  const [code, setCode] = useState('')
  const enter = (event: FormEvent) => {
    event.preventDefault()
    onEnterCode(code.replace(/\s/g, ''))
  }
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      size="small"
      title="Sign in to Nuvro"
      description="Your browser opens for it, and brings you back here."
    >
      <form className="account-sign-in" onSubmit={enter}>
        <Button look="primary" size="large" onClick={onOpenPage}>
          Open the sign-in page
        </Button>
        <TextField
          label="Code"
          hint="If it doesn’t bring you back, paste the code from its page."
          error={error || undefined}
          autoComplete="off"
          spellCheck={false}
          value={code}
          onChange={({ target }) => setCode(target.value)}
        />
        <Button type="submit" busy={isBusy} disabled={!code.trim()}>
          Sign in with the code
        </Button>
      </form>
    </Dialog>
  )
}
