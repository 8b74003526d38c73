import { type FormEvent, useId, useState } from 'react'
import { flushSync } from 'react-dom'
import { Button, Dialog, DialogClose, TextField } from '../../../ui'

export interface TextQuestion {
  title: string
  label: string
  placeholder?: string
  /** The submit button's label. */
  action: string
  /** What is wrong with a text, if anything is. */
  defectOf?: (text: string) => string | undefined
}

type Answer = (text?: string) => void

export function useTextPrompt() {
  const [asking, setAsking] = useState<{ question: TextQuestion; resolve: Answer }>()
  const answer: Answer = text => {
    // The dialog holds on to the focus for as long as it is there.
    flushSync(() => setAsking(undefined))
    asking?.resolve(text)
  }
  return {
    askForText: (question: TextQuestion) =>
      new Promise<string | undefined>(resolve => flushSync(() => setAsking({ question, resolve }))),
    textPrompt: asking && <TextPrompt {...asking.question} onAnswer={answer} />,
  }
}

function TextPrompt({
  title,
  label,
  placeholder,
  action,
  defectOf,
  onAnswer,
}: TextQuestion & { onAnswer: Answer }) {
  const formId = useId()
  const [text, setText] = useState('')
  const [error, setError] = useState<string>()

  function submit(event: FormEvent) {
    event.preventDefault()
    const defect = text.trim() && defectOf?.(text.trim())
    if (defect) setError(defect)
    else onAnswer(text)
  }

  return (
    <Dialog
      open
      onOpenChange={() => onAnswer()}
      title={title}
      size="small"
      actions={
        <>
          <DialogClose>
            <Button>Cancel</Button>
          </DialogClose>
          <Button look="primary" type="submit" form={formId}>
            {action}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit}>
        <TextField
          label={label}
          placeholder={placeholder}
          spellCheck={false}
          value={text}
          error={error}
          onChange={event => {
            setText(event.target.value)
            setError(undefined)
          }}
        />
      </form>
    </Dialog>
  )
}
