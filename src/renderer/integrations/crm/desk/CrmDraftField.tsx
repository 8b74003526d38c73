/** biome-ignore-all lint/suspicious/noArrayIndexKey: a piece of the text has nothing but its place */

/** A placeholder in brackets, or a leftover bracket of one. */
const UNFILLED = /(\[[^[\]\n]*\]|[[\]])/

export interface CrmDraftFieldProps {
  label: string
  placeholder: string
  value: string
  onChange: (value: string) => void
  isSingleLine?: boolean
  disabled?: boolean
}

/**
 * A text area can't highlight, so its text is transparent, and a copy below it shows the highlights. The copy sets the
 * height of both.
 */
export const CrmDraftField = ({ label, value, onChange, isSingleLine, ...field }: CrmDraftFieldProps) => (
  <div className="integrations-crm-draft-field" data-single-line={isSingleLine}>
    <div aria-hidden="true">
      {value
        .split(UNFILLED)
        .map((piece, index) => (index % 2 ? <mark key={index}>{piece}</mark> : piece))}{' '}
    </div>
    <textarea
      {...field}
      aria-label={label}
      rows={1}
      spellCheck
      value={value}
      onChange={({ target }) => onChange(isSingleLine ? target.value.replaceAll('\n', ' ') : target.value)}
      onKeyDown={event => isSingleLine && event.key === 'Enter' && event.preventDefault()}
    />
  </div>
)
