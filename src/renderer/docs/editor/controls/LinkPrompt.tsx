import { type FormEvent, useId, useState } from 'react'
import { flushSync } from 'react-dom'
import { validateExternalUrl } from '../../../../lib/base/text/webAddress'
import { Button, Dialog, DialogClose, TextField } from '../../../ui'

type Answer = (address?: string) => void

export function useLinkPrompt() {
  const [asking, setAsking] = useState<{ resolve: Answer }>()
  const answer: Answer = address => {
    // The dialog holds on to the focus for as long as it is there.
    flushSync(() => setAsking(undefined))
    asking?.resolve(address)
  }
  return {
    askForLink: () => new Promise<string | undefined>(resolve => flushSync(() => setAsking({ resolve }))),
    linkPrompt: asking && <LinkPrompt onAnswer={answer} />,
  }
}

function LinkPrompt({ onAnswer }: { onAnswer: Answer }) {
  const formId = useId()
  const [address, setAddress] = useState('')
  const [error, setError] = useState<string>()

  function submit(event: FormEvent) {
    event.preventDefault()
    if (!address.trim() || validateExternalUrl(address.trim())) onAnswer(address)
    else setError('Enter a whole address that begins with https://, http:// or mailto:')
  }

  return (
    <Dialog
      open
      onOpenChange={() => onAnswer()}
      title="Add a link"
      size="small"
      actions={
        <>
          <DialogClose>
            <Button>Cancel</Button>
          </DialogClose>
          <Button look="primary" type="submit" form={formId}>
            Add link
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit}>
        <TextField
          label="Link address"
          placeholder="https://"
          spellCheck={false}
          value={address}
          error={error}
          onChange={event => {
            setAddress(event.target.value)
            setError(undefined)
          }}
        />
      </form>
    </Dialog>
  )
}
