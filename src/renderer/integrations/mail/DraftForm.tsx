import type { KeyboardEvent, ReactNode } from 'react'
import { shortcut } from '../../frame/navigation/shortcutNames'
import { Button } from '../../ui'
import type { Sending } from './drafts'

export interface DraftFormProps extends Sending {
  label: string
  canSend: boolean
  /** Shown beside the buttons. */
  options?: ReactNode
  children: ReactNode
  onSend: () => void
  onEscape: () => void
  onDiscard: () => void
}

/** The fields of a mail, with buttons to send or discard it. Enter alone never sends. */
export function DraftForm(props: DraftFormProps) {
  const { label, canSend, isSending, error, options, children, onSend, onEscape, onDiscard } = props

  function onKeyDown(event: KeyboardEvent) {
    const sends = event.key === 'Enter' && (event.metaKey || event.ctrlKey)
    if (!sends && event.key !== 'Escape') return
    event.preventDefault()
    if (sends) onSend()
    else if (!isSending) onEscape()
  }

  return (
    <fieldset
      className="integrations-inbox-draft"
      aria-label={label}
      disabled={isSending}
      onKeyDown={onKeyDown}
    >
      {children}
      {error && (
        <p className="integrations-inbox-failure" role="alert">
          {error}
        </p>
      )}
      <footer>
        <Button look="primary" title={shortcut('Enter')} disabled={!canSend} onClick={onSend}>
          {isSending ? 'Sending…' : 'Send'}
        </Button>
        {options}
        <Button look="quiet" onClick={onDiscard}>
          Discard
        </Button>
      </footer>
    </fieldset>
  )
}
