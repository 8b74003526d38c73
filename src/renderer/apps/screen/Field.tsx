import { type ChangeEvent, useId } from 'react'
import type { AppFormField } from '../../../types'

export function Field({
  field,
  value,
  autoFocus,
  onChange,
}: {
  field: AppFormField
  value: string
  autoFocus?: boolean
  onChange: (value: string) => void
}) {
  const { label, kind, required, placeholder, options = [] } = field
  const control = {
    id: useId(),
    className: 'apps-input',
    value,
    required,
    autoFocus,
    onChange: (event: ChangeEvent<{ value: string }>) => onChange(event.target.value),
  }
  return (
    <div data-kind={kind}>
      <label htmlFor={control.id}>{required ? `${label} *` : label}</label>
      {kind === 'select' ? (
        <select {...control}>
          {/* Otherwise, the select would show its first option but send another value. */}
          {!options.includes(value) && (
            <option value={value} hidden>
              {value || placeholder}
            </option>
          )}
          {options.map((option, index) => (
            <option key={index} value={option}>
              {option}
            </option>
          ))}
        </select>
      ) : kind === 'textarea' ? (
        <textarea {...control} rows={3} placeholder={placeholder} />
      ) : (
        <input {...control} type={kind} placeholder={placeholder} />
      )}
    </div>
  )
}
