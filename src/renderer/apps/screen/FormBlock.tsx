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
  const stored = Object.fromEntries(fields.map(({ name, value = '' }) => [name, value]))
  const values = { ...stored, ...typed }
  /** All that an update sends: another window may have changed the rest since. */
  const changed = Object.fromEntries(Object.entries(typed).filter(([name, text]) => text !== stored[name]))
  const { isWorking, submit, warn, statusLine } = useSubmit('Could not save your changes. Try again.')

  function save(event: FormEvent) {
    event.preventDefault()
    const isUpdate = op === 'update'
    const missing = fields.find(({ name, required }) => required && !values[name]?.trim())
    // The CRM takes no blank value.
    const emptied = isUpdate && fields.find(({ name }) => changed[name]?.trim() === '')
    if (missing) warn(`${missing.label} is required`)
    else if (emptied) warn(`${emptied.label} can’t be emptied here. Write something in its place.`)
    else if (onMutate)
      void submit(async () => {
        if (isUpdate && Object.keys(changed).length === 0) return 'Saved.'
        const { ok, error } = await onMutate({ op, identifier, values: isUpdate ? changed : values })
        if (!ok) throw new Error(error)
        if (!isUpdate) setTyped({})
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
