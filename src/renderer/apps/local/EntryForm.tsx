import { type FormEvent, useState } from 'react'
import type { LocalAppRow, LocalAppSchema, Result } from '../../../types'
import { Button } from '../../ui'
import { Field } from '../screen/Field'
import { useRequest, Warning } from '../useRequest'

type Values = LocalAppRow['values']

interface EntryFormProps {
  fields: LocalAppSchema['fields']
  /** With these it edits an entry; without, it adds one. */
  saved?: Values
  onSave: (values: Values) => Promise<Result>
  onClose?: () => void
}

export function EntryForm({ fields, saved, onSave, onClose }: EntryFormProps) {
  const [values, setValues] = useState(saved ?? {})
  const { isWorking, error, send } = useRequest('Could not save. Try again.')

  async function save(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    const form = event.currentTarget
    const isBlank = !saved && Object.values(values).every(value => !value.trim())
    if (!(await send(async () => (isBlank ? { ok: false, error: 'Add an entry first.' } : onSave(values)))))
      return
    if (onClose) return onClose()
    // What was typed while it was saved stays.
    setValues(now => (now === values ? {} : now))
    if (form.contains(document.activeElement)) form.querySelector('input')?.focus()
  }

  return (
    <form className="apps-card" aria-label={saved ? 'Edit entry' : 'New entry'} noValidate onSubmit={save}>
      <div className="apps-form-fields">
        {fields.map(({ options, required = false, ...field }, place) => (
          <Field
            key={field.name}
            field={{ ...field, required, options: required ? options : ['', ...(options ?? [])] }}
            value={values[field.name] ?? ''}
            autoFocus={saved && place === 0}
            onChange={value => setValues({ ...values, [field.name]: value })}
          />
        ))}
      </div>
      <Warning>{error}</Warning>
      <div className="apps-row">
        <Button look="primary" type="submit" busy={isWorking}>
          {saved ? 'Save' : 'Add entry'}
        </Button>
        {onClose && (
          <Button look="quiet" onClick={onClose}>
            Cancel
          </Button>
        )}
      </div>
    </form>
  )
}
