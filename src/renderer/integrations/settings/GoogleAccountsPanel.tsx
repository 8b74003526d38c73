import { Ellipsis } from 'lucide-react'
import { type FormEvent, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { GoogleAccount } from '../../../types'
import { Badge, Group, Note, Row } from '../../settings'
import { Button, IconButton, Menu, MenuItem, MenuLine, TextField } from '../../ui'
import type { GoogleAccounts } from './googleAccounts'
import { GOOGLE_PRODUCTS, PRODUCT_LABELS } from './googleSentences'

interface PanelProps {
  google: GoogleAccounts
  hasBusiness: boolean
}

/** Several Google accounts side by side. For a backend with only one, the rows above are used. */
export function GoogleAccountsPanel({ google, hasBusiness }: PanelProps) {
  const { data, isWorking, error, notice } = useStore(google.state)
  const [accountId, setAccountId] = useState('')
  useEffect(() => {
    // The person may return from the browser.
    const reload = () => void google.reload()
    reload()
    window.addEventListener('focus', reload)
    return () => {
      window.removeEventListener('focus', reload)
      google.close()
    }
  }, [google])

  function signIn(event: FormEvent): void {
    event.preventDefault()
    void google.startGoogleSignIn(accountId.trim() || undefined)
  }
  if (data?.unsupported || (!data && !error)) return null
  return (
    <Group title="Google accounts">
      {data?.accounts?.map(account => (
        <AccountRow key={account.account_id} account={account} google={google} hasBusiness={hasBusiness} />
      ))}
      {data && (
        <form className="settings-row" onSubmit={signIn}>
          <div className="settings-form">
            <TextField
              label="Short name"
              hidesLabel
              placeholder="Short name, such as work"
              value={accountId}
              onChange={({ target }) => setAccountId(target.value)}
            />
            <Button type="submit" busy={isWorking}>
              Add Google account
            </Button>
          </div>
        </form>
      )}
      <Note>{notice}</Note>
      <Note tone={data ? 'danger' : 'neutral'}>{error}</Note>
    </Group>
  )
}

function AccountRow({ account, google, hasBusiness }: PanelProps & { account: GoogleAccount }) {
  const { data, isWorking } = useStore(google.state)
  const [asking, setAsking] = useState<'rename' | 'disconnect'>()
  const { account_id: accountId, display_name, email, products } = account
  const [displayName, setDisplayName] = useState(display_name)
  const name = display_name || email || accountId
  const connected = GOOGLE_PRODUCTS.filter(product => products[product]?.connected)
  const run = google.runGoogleAccountsAction

  async function confirm(event: FormEvent): Promise<void> {
    event.preventDefault()
    const isDone = await run(
      asking === 'rename'
        ? { action: 'rename', accountId, displayName: displayName.trim() }
        : { action: 'disconnect', accountId },
    )
    if (isDone) setAsking(undefined)
  }
  return (
    <Row
      title={
        <>
          {name}
          {connected.some(product => data?.resolved?.[product] === accountId) && <Badge>Default</Badge>}
          {data?.business?.account_id === accountId && <Badge>This business</Badge>}
        </>
      }
      detail={[email, connected.map(product => PRODUCT_LABELS[product]).join(', ') || 'Nothing connected']
        .filter(Boolean)
        .join(' · ')}
      controls={
        <Menu
          align="end"
          trigger={<IconButton label={`Manage ${name}`} icon={<Ellipsis />} disabled={isWorking} />}
        >
          <MenuItem onSelect={() => google.startGoogleSignIn(accountId)}>Sign in again</MenuItem>
          <MenuItem onSelect={() => setAsking('rename')}>Rename</MenuItem>
          <MenuItem
            disabled={connected.length === 0}
            onSelect={() => run({ action: 'defaults', accountId, products: connected })}
          >
            Make default
          </MenuItem>
          {hasBusiness && (
            <MenuItem onSelect={() => run({ action: 'assignBusiness', accountId })}>
              Use for this business
            </MenuItem>
          )}
          <MenuLine />
          <MenuItem danger onSelect={() => setAsking('disconnect')}>
            Disconnect
          </MenuItem>
        </Menu>
      }
    >
      {asking && (
        <form className="settings-form" onSubmit={confirm}>
          {asking === 'rename' && (
            <TextField
              label="Name"
              hidesLabel
              value={displayName}
              onChange={({ target }) => setDisplayName(target.value)}
            />
          )}
          <Button type="submit" look={asking === 'rename' ? 'plain' : 'danger'} busy={isWorking}>
            {asking === 'rename' ? 'Save' : 'Confirm disconnect'}
          </Button>
          <Button look="quiet" onClick={() => setAsking(undefined)}>
            Cancel
          </Button>
        </form>
      )}
    </Row>
  )
}
