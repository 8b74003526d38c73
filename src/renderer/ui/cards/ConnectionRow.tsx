import { type ReactNode, useEffect, useState } from 'react'
import { Button } from '../Button'
import './connectionRow.css'
import { type ConnectionStatus, type connectionLabels, connectionStates } from './connectionStates'
import { StateDot } from './Status'

export interface Connection {
  id: string
  name: string
  detail?: string
  /** In place of the detail while it needs attention. */
  message?: string
  mark?: ReactNode
  status: ConnectionStatus
  /** On the button that puts it right. */
  actionLabel?: string
}

export interface ConnectionRowProps {
  connection: Connection
  labels: typeof connectionLabels
  onConnect?: (id: string) => void
  onDisconnect?: (id: string) => void
  onCancel?: (id: string) => void
  onRetry?: (id: string) => void
}

const CONFIRM_MS = 6000

export function ConnectionRow({ connection, labels, ...reports }: ConnectionRowProps) {
  const { id, name, detail, message, mark, status, actionLabel } = connection
  const [asksAgain, setAsksAgain] = useState(false)
  const isConfirming = asksAgain && status === 'on'
  useEffect(() => {
    if (!isConfirming) return setAsksAgain(false)
    const over = setTimeout(() => setAsksAgain(false), CONFIRM_MS)
    return () => clearTimeout(over)
  }, [isConfirming])

  const { text, dot, button } = connectionStates[isConfirming ? 'confirming' : status]
  const line = status === 'attention' ? message : detail
  return (
    <div className="ui-kit-connection">
      {mark}
      <span className="ui-kit-grow">
        {name}
        {line && <small>{line}</small>}
      </span>
      <span className="ui-kit-row ui-kit-quiet" aria-live="polite">
        {dot && <StateDot state={dot} />}
        {text && labels[text]}
        {isConfirming && <span className="ui-kit-hidden">{labels.confirming}</span>}
      </span>
      {button && (
        <Button
          look={button.isPrimary ? 'primary' : 'quiet'}
          onClick={() => {
            setAsksAgain(button.report === undefined)
            if (button.report) reports[button.report]?.(id)
          }}
        >
          {(status === 'attention' && actionLabel) || labels[button.label]}
        </Button>
      )}
    </div>
  )
}
