import { type ReactNode, type SubmitEvent, useEffect, useRef } from 'react'
import { recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { useKeptText } from '../../keptTexts'
import { Button } from '../../ui'

export interface ClockFormProps {
  action: string
  isBusy: boolean
  /** Returns whether it worked, after which the form is reset. */
  onSubmit(values: Record<string, string>): Promise<boolean>
  children: ReactNode
}

export function ClockForm({ action, isBusy, onSubmit, children }: ClockFormProps) {
  const focused = useRef<Element>(null)
  const form = useRef<HTMLFormElement>(null)
  const [typed, keep] = useKeptText(`clock:${action}`)

  // The inputs are uncontrolled, so only text typed before leaving must be restored.
  useEffect(() => {
    for (const [name, value] of Object.entries(recordOf(jsonOf(typed)))) {
      const field = form.current?.elements.namedItem(name)
      if (field instanceof HTMLInputElement && field.value !== value) field.value = String(value)
    }
  }, [typed])

  // Disabling a control removes its focus.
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
    if (!(await onSubmit(valuesOf(form)))) return
    keep('')
    form.reset()
  }

  // The service validates every value and explains errors.
  return (
    <form
      ref={form}
      className="apps-clock-form"
      aria-label={action}
      noValidate
      autoComplete="off"
      onInput={event => keep(JSON.stringify(valuesOf(event.currentTarget)))}
      onSubmit={submit}
    >
      <fieldset disabled={isBusy}>
        {children}
        <Button type="submit" look="primary">
          {action}
        </Button>
      </fieldset>
    </form>
  )
}

const valuesOf = (form: HTMLFormElement) => Object.fromEntries(new FormData(form)) as Record<string, string>
