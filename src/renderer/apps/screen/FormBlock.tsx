import { type FormEvent, useRef, useState } from 'react'
import { recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import type { AppForm } from '../../../types'
import { keptTexts } from '../../keptTexts'
import { Button } from '../../ui'
import { typedSince } from '../../ui/typedSince'
import { Field } from './Field'
import { useScreenHost } from './screenHost'
import { useSubmit } from './useSubmit'

export function FormBlock({ form }: { form: AppForm }) {
  const { title, note, fields, op, identifier, submitLabel } = form
  const { onMutate, formsKeptAs } = useScreenHost()
  const keptAs = formsKeptAs && `app-form:${formsKeptAs}:${op}:${identifier ?? ''}`
  const [typed, setTyped] = useState(() => keptFields(keptAs))
  /** Read by a running save. */
  const latest = useRef(typed)
  /** Text from an earlier visit, which must be marked, as it looks like saved values. */
  const [isLeftOver, setLeftOver] = useState(Object.keys(typed).length > 0)
  const stored = Object.fromEntries(fields.map(({ name, value = '' }) => [name, value]))
  const values = { ...stored, ...typed }
  const [sent, setSent] = useState<Record<string, string>>({})
  /** An update sends only changed fields: another window may have changed the rest since. */
  const changesOf = (fields: Record<string, string>) =>
    Object.fromEntries(
      Object.entries(fields).filter(([name, text]) => text !== (sent[name] ?? stored[name] ?? '')),
    )
  const changed = changesOf(typed)
  const { isWorking, submit, warn, statusLine } = useSubmit('Could not save your changes. Try again.')

  function type(name: string, value: string): void {
    const next = { ...latest.current, [name]: value }
    change(next)
    keep(changesOf(next))
  }

  function change(next: Record<string, string>): void {
    latest.current = next
    setTyped(next)
  }

  function keep(fields: Record<string, string>): void {
    if (keptAs) keptTexts.write(keptAs, Object.keys(fields).length > 0 ? JSON.stringify(fields) : '')
  }

  /** Text that was typed during saving stays. */
  const writtenSince = () =>
    Object.fromEntries(
      Object.entries(latest.current)
        .filter(([name, text]) => text !== values[name])
        .map(([name, text]) => [name, op === 'update' ? text : typedSince(values[name] ?? '', text)]),
    )

  function save(event: FormEvent) {
    event.preventDefault()
    const isUpdate = op === 'update'
    const missing = fields.find(({ name, required }) => required && !values[name]?.trim())
    // The CRM accepts no blank values.
    const emptied = isUpdate && fields.find(({ name }) => changed[name]?.trim() === '')
    if (missing) warn(`${missing.label} is required`)
    else if (emptied) warn(`${emptied.label} can’t be emptied here. Write something in its place.`)
    else if (onMutate)
      void submit(async () => {
        if (!isUpdate || Object.keys(changed).length > 0) {
          const { ok, error } = await onMutate({ op, identifier, values: isUpdate ? changed : values })
          if (!ok) throw new Error(error)
        }
        const since = writtenSince()
        if (isUpdate) setSent({ ...sent, ...changed })
        else change(since)
        keep(since)
        setLeftOver(false)
        return op === 'add' ? 'Added to your CRM.' : 'Saved.'
      })
  }

  return (
    <form className="apps-card apps-form" aria-label={title} noValidate onSubmit={save}>
      {title && <div className="apps-card-title">{title}</div>}
      {note && <div className="apps-caption">{note}</div>}
      {isLeftOver && <div className="apps-caption">What you typed here is not saved yet.</div>}
      <div className="apps-form-fields">
        {fields.map((field, index) => (
          <Field
            key={index}
            field={field}
            value={values[field.name] ?? ''}
            onChange={value => type(field.name, value)}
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

const keptFields = (keptAs?: string) =>
  recordOf(jsonOf(keptAs ? keptTexts.read(keptAs) : '')) as Record<string, string>
