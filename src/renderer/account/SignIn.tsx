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
      description="You sign in with your browser, and come back here by yourself."
    >
      <form className="sign-in" onSubmit={enter}>
        <Button look="primary" size="large" onClick={onOpenPage}>
          Open the sign-in page
        </Button>
        <TextField
          label="Code"
          hint="If you don’t come back, paste the code from the page here."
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
