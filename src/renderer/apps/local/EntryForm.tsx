import type { FormEvent } from 'react'
import { recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import type { LocalAppRow, LocalAppSchema, Result } from '../../../types'
import { keptTexts, useKeptText } from '../../keptTexts'
import { Button } from '../../ui'
import { Field } from '../screen/Field'
import { useRequest, Warning } from '../useRequest'

type Values = LocalAppRow['values']

interface EntryFormProps {
  /** The storage key of a half-typed entry. */
  keptAs: string
  fields: LocalAppSchema['fields']
  /** Set for editing an entry; undefined for adding one. */
  saved?: Values
  onSave: (values: Values) => Promise<Result>
  onClose?: () => void
}

export function EntryForm({ keptAs, fields, saved, onSave, onClose }: EntryFormProps) {
  const [typed, keep] = useKeptText(keptAs)
  const values = typed ? (recordOf(jsonOf(typed)) as Values) : (saved ?? {})
  const { isWorking, error, send } = useRequest('Could not save. Try again.')

  function close(): void {
    keep('')
    onClose?.()
  }

  async function save(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    const form = event.currentTarget
    const isBlank = !saved && Object.values(values).every(value => !value.trim())
    if (!(await send(async () => (isBlank ? { ok: false, error: 'Add an entry first.' } : onSave(values)))))
      return
    if (onClose) return close()
    // Keeps text that was typed during saving.
    if (keptTexts.read(keptAs) === typed) keep('')
    if (form.contains(document.activeElement)) form.querySelector('input')?.focus()
  }

  return (
    <form className="apps-card" aria-label={saved ? 'Edit entry' : 'New entry'} noValidate onSubmit={save}>
      <div className="apps-form-fields">
        {fields.map(({ options, required = false, ...field }, index) => (
          <Field
            key={field.name}
            field={{ ...field, required, options: required ? options : ['', ...(options ?? [])] }}
            value={values[field.name] ?? ''}
            autoFocus={saved && index === 0}
            onChange={value => keep(JSON.stringify({ ...values, [field.name]: value }))}
          />
        ))}
      </div>
      <Warning>{error}</Warning>
      <div className="apps-row">
        <Button look="primary" type="submit" busy={isWorking}>
          {saved ? 'Save' : 'Add entry'}
        </Button>
        {onClose && (
          <Button look="quiet" onClick={close}>
            Cancel
          </Button>
        )}
      </div>
    </form>
  )
}
