import { type FormEvent, useState } from 'react'
import { useWorkbench } from '../../frame'
import { Note, useStatusActions } from '../../settings'
import { Button, TextField } from '../../ui'

export function MuseConnectForm({ onConnected }: { onConnected: () => void }) {
  const { bridge } = useWorkbench()
  const [apiKey, setApiKey] = useState('')
  const { status: isAdded, isBusy, error, setStatus: setAdded, act } = useStatusActions<boolean>()

  function submit(event: FormEvent): void {
    event.preventDefault()
    setAdded(false)
    void act(async () => {
      const answer = await bridge.connectMuse(apiKey)
      if (!answer.ok) throw new Error(answer.error)
      setApiKey('')
      setAdded(true)
      onConnected()
    }, 'Could not connect Muse.')
  }
  return (
    <section className="settings-row" aria-label="Connect Muse">
      <h5>Connect Muse</h5>
      <form className="settings-form" onSubmit={submit}>
        <TextField
          label="API key"
          autoFocus
          type="password"
          autoComplete="off"
          maxLength={8192}
          disabled={isBusy}
          value={apiKey}
          onChange={({ target }) => setApiKey(target.value)}
        />
        <Button type="submit" look="primary" busy={isBusy} busyLabel="Saving…" disabled={!apiKey.trim()}>
          Connect Muse
        </Button>
      </form>
      <Note tone="danger">{error}</Note>
      <Note tone="success">{isAdded && 'Key added.'}</Note>
    </section>
  )
}
