import { useEffect, useState } from 'react'
import type { Bridge } from '../../../../bridge/page'
import type { LocalAppRow, LocalAppSchema, Result } from '../../../types'
import { keptTexts } from '../../keptTexts'
import { Button } from '../../ui'
import { returnFocus } from '../../ui/returnFocus'
import { useRequest, Warning } from '../useRequest'
import { EntryForm } from './EntryForm'

export type EntryChange = Omit<Parameters<Bridge['mutateLocalApp']>[0], 'projectPath' | 'slug'>

interface EntryProps {
  keptAs: string
  schema: LocalAppSchema
  row: LocalAppRow
  onChange: (change: EntryChange) => Promise<Result>
}

export function Entry({
  keptAs,
  schema: { fields, purpose },
  row: { id, values, archived, read },
  onChange,
}: EntryProps) {
  const [editing, setEditing] = useState<'open' | 'closed' | undefined>(() =>
    keptTexts.read(keptAs) ? 'open' : undefined,
  )
  const { error, send } = useRequest('Could not save. Try again.')
  // Archiving removes the entry with its focused button.
  useEffect(() => returnFocus, [])
  const title = fields.find(({ kind, required }) => kind === 'text' && required)!
  const filled = fields.filter(field => field !== title && values[field.name])
  const facts = filled.filter(({ kind }) => kind !== 'textarea')
  const action = (label: string, op: EntryChange['op']) => (
    <Button look="quiet" size="small" onClick={() => void send(() => onChange({ op }))}>
      {label}
    </Button>
  )

  if (editing === 'open')
    return (
      <li data-entry-id={id}>
        <EntryForm
          keptAs={keptAs}
          fields={fields}
          saved={values}
          onSave={values => onChange({ op: 'edit', values })}
          onClose={() => setEditing('closed')}
        />
      </li>
    )
  return (
    <li data-entry-id={id} data-read={read}>
      <div className="apps-entry">
        <h3>{values[title.name]}</h3>
        {(read || facts.length > 0) && (
          <div className="apps-row">
            {read && <span className="apps-badge">Read</span>}
            {facts.map(({ name, label, kind }) =>
              kind === 'select' ? (
                <span key={name} className="apps-badge" title={label}>
                  {values[name]}
                </span>
              ) : (
                <span key={name}>
                  <small>{label}</small> {values[name]}
                </span>
              ),
            )}
          </div>
        )}
        {filled.map(
          ({ name, label, kind }) =>
            kind === 'textarea' && (
              <p key={name} title={label}>
                {values[name]}
              </p>
            ),
        )}
        <Warning>{error}</Warning>
      </div>
      <div className="apps-row">
        {purpose === 'reading-list' && (read ? action('Mark unread', 'unread') : action('Mark read', 'read'))}
        <Button look="quiet" size="small" autoFocus={editing === 'closed'} onClick={() => setEditing('open')}>
          Edit
        </Button>
        {archived ? action('Restore', 'restore') : action('Archive', 'archive')}
      </div>
    </li>
  )
}
