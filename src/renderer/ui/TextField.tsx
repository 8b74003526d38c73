import { type ComponentProps, type ReactNode, useId } from 'react'
import './textField.css'

export interface TextFieldProps extends ComponentProps<'input'> {
  label: string
  /** The label is for a screen reader only: what stands around the field says what it is for. */
  hidesLabel?: boolean
  icon?: ReactNode
  hint?: ReactNode
  /** What is wrong with the text, and what would be right. */
  error?: string
}

export function TextField({
  label,
  hidesLabel,
  icon,
  hint,
  error,
  id: givenId,
  className = '',
  ...rest
}: TextFieldProps) {
  const ownId = useId()
  const id = givenId ?? ownId
  const note = error ?? hint
  return (
    <div className={`ui-text-field ${className}`}>
      {!hidesLabel && <label htmlFor={id}>{label}</label>}
      <span className="ui-text-field-box">
        {icon}
        <input
          type="text"
          {...rest}
          id={id}
          aria-label={hidesLabel ? label : undefined}
          aria-invalid={error ? true : undefined}
          aria-describedby={note ? `${id}-note` : undefined}
        />
      </span>
      {note && (
        <small id={`${id}-note`} role={error ? 'alert' : undefined}>
          {note}
        </small>
      )}
    </div>
  )
}
