import { type FormEvent, useState } from 'react'
import type { GmailAccount } from '../../../types'
import { Row } from '../../settings'
import { Button, TextField } from '../../ui'

interface GmailAccountsPanelProps {
  accounts: readonly GmailAccount[]
  connectingId: string | undefined
  onConnect: (accountId: string) => void
}

export function GmailAccountsPanel({ accounts, connectingId, onConnect }: GmailAccountsPanelProps) {
  const [name, setName] = useState('')
  const accountId = (name.toLowerCase().match(/[a-z\d]+/g) ?? []).join('-').slice(0, 32)
  function connect(event: FormEvent): void {
    event.preventDefault()
    onConnect(accountId)
    setName('')
  }
  return (
    <div className="settings-row" data-gmail-accounts-panel="">
      {accounts.map(({ accountId, displayName, email }) => (
        <Row key={accountId} title={displayName || accountId} controls={email} />
      ))}
      <form className="settings-form" onSubmit={connect}>
        <TextField
          label="Account name"
          hidesLabel
          placeholder="Account name"
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <Button type="submit" disabled={!accountId || connectingId !== undefined}>
          {connectingId ? `Connecting ${connectingId}…` : 'Connect another account'}
        </Button>
      </form>
    </div>
  )
}
