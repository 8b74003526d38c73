import { type ReactNode, type SubmitEvent, useEffect, useRef } from 'react'
import { Button } from '../../ui'

export interface ClockFormProps {
  action: string
  isBusy: boolean
  /** Answers whether it worked; the form is then as new. */
  onSubmit(values: Record<string, string>): Promise<boolean>
  children: ReactNode
}

export function ClockForm({ action, isBusy, onSubmit, children }: ClockFormProps) {
  const focused = useRef<Element>(null)

  // A control that is switched off loses the focus.
  useEffect(() => {
    if (isBusy) return
    if (focused.current instanceof HTMLElement && document.activeElement === document.body)
      focused.current.focus()
    focused.current = null
  }, [isBusy])

  async function submit(event: SubmitEvent<HTMLFormElement>) {
    event.preventDefault()
    const form = event.currentTarget
    focused.current = document.activeElement
    if (await onSubmit(Object.fromEntries(new FormData(form)) as Record<string, string>)) form.reset()
  }

  // The service checks every value and words the refusal.
  return (
    <form className="apps-clock-form" aria-label={action} noValidate autoComplete="off" onSubmit={submit}>
      <fieldset disabled={isBusy}>
        {children}
        <Button type="submit" look="primary">
          {action}
        </Button>
      </fieldset>
    </form>
  )
}
