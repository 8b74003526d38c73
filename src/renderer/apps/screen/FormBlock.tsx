import { type FormEvent, useState } from 'react'
import type { AppForm } from '../../../types'
import { Button } from '../../ui'
import { Field } from './Field'
import { useScreenHost } from './screenHost'
import { useSubmit } from './useSubmit'

export function FormBlock({ form }: { form: AppForm }) {
  const { title, note, fields, op, identifier, submitLabel } = form
  const { onMutate } = useScreenHost()
  const [typed, setTyped] = useState<Record<string, string>>({})
  const values = { ...Object.fromEntries(fields.map(({ name, value = '' }) => [name, value])), ...typed }
  const { isWorking, submit, warn, statusLine } = useSubmit('Could not save your changes. Try again.')

  function save(event: FormEvent) {
    event.preventDefault()
    const missing = fields.find(({ name, required }) => required && !values[name]?.trim())
    if (missing) warn(`${missing.label} is required`)
    else if (onMutate)
      void submit(async () => {
        const { ok, error } = await onMutate({ op, identifier, values })
        if (!ok) throw new Error(error)
        if (op !== 'update') setTyped({})
        return op === 'add' ? 'Added to your CRM.' : 'Saved.'
      })
  }

  return (
    <form className="apps-card apps-form" aria-label={title} noValidate onSubmit={save}>
      {title && <div className="apps-card-title">{title}</div>}
      {note && <div className="apps-caption">{note}</div>}
      <div className="apps-form-fields">
        {fields.map((field, place) => (
          <Field
            key={place}
            field={field}
            value={values[field.name] ?? ''}
            onChange={value => setTyped({ ...typed, [field.name]: value })}
          />
        ))}
      </div>
      <div className="apps-row">
        <Button look="primary" type="submit" busy={isWorking} busyLabel="Saving…">
          {submitLabel}
        </Button>
        {statusLine}
      </div>
    </form>
  )
}
