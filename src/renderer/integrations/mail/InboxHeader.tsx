import { BrushCleaning, RefreshCw, Search, SquarePen } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { hasText } from '../../../lib/base/json/fields'
import type { InboxView } from '../../../types'
import { Button, IconButton, Spinner, TextField } from '../../ui'
import type { Inbox } from './inbox'
import type { InboxState } from './inboxState'
import { VIEW_LABELS } from './inboxTexts'

export function InboxHeader({ inbox, chatToggle }: { inbox: Inbox; chatToggle?: ReactNode }) {
  const status = useStore(inbox.state, statusOf)
  const shownView = useStore(inbox.state, state => (state.query ? undefined : state.view))
  const isLoading = useStore(inbox.state, state => state.isLoading)
  const hasDraft = useStore(
    inbox.state,
    ({ compose, isComposing }) =>
      !isComposing && [compose?.to, compose?.subject, compose?.body].some(hasText),
  )
  const isCleaning = useStore(inbox.state, state => state.isCleaning)
  const isConnected = useStore(inbox.state, state => state.isConnected)
  return (
    <header className="integrations-inbox-header">
      <div>
        <h1>Inbox</h1>
        <GmailAccountSwitcher inbox={inbox} />
        <small role="status">{status}</small>
        <SearchForm inbox={inbox} />
        <IconButton label="Refresh" icon={isLoading ? <Spinner /> : <RefreshCw />} onClick={inbox.refresh} />
        <IconButton
          label="Compose"
          shortcut="C"
          icon={<SquarePen />}
          disabled={!isConnected}
          onClick={inbox.startComposing}
        />
        {hasDraft && (
          <Button size="small" look="quiet" title="Go on with your new mail" onClick={inbox.startComposing}>
            Draft
          </Button>
        )}
        {chatToggle}
      </div>
      <div>
        <nav aria-label="Views">
          {(Object.keys(VIEW_LABELS) as InboxView[]).map(view => (
            <button
              key={view}
              type="button"
              className="integrations-inbox-tab"
              aria-current={view === shownView}
              onClick={() => inbox.showView(view)}
            >
              {VIEW_LABELS[view]}
            </button>
          ))}
        </nav>
        <Button
          size="small"
          look="quiet"
          icon={<BrushCleaning />}
          title="Archive Promotions, Updates and Social"
          disabled={!isConnected}
          busy={isCleaning}
          busyLabel="Cleaning…"
          onClick={inbox.cleanUp}
        >
          Clean up
        </Button>
      </div>
    </header>
  )
}

function statusOf({ snapshot, isConnected }: InboxState): string {
  if (!snapshot || !isConnected) return ''
  return snapshot.stale ? 'Gmail · showing recent messages' : 'Gmail synced'
}

function GmailAccountSwitcher({ inbox }: { inbox: Inbox }) {
  const accounts = useStore(inbox.state, state => state.accounts)
  const accountId = useStore(inbox.state, state => state.accountId)
  if (accounts.length < 2) return null
  return (
    <select
      aria-label="gmail account"
      title="Mail account"
      data-gmail-account-switcher="true"
      value={accountId}
      onChange={({ target }) => {
        void inbox.switchAccount(target.value)
        // Otherwise, the next arrow key would change the account.
        target.blur()
      }}
    >
      {accounts.map(({ accountId, email, displayName }) => (
        <option key={accountId} value={accountId}>
          {email || displayName || accountId}
        </option>
      ))}
    </select>
  )
}

function SearchForm({ inbox }: { inbox: Inbox }) {
  const field = useRef<HTMLInputElement>(null)
  const query = useStore(inbox.state, state => state.query)
  useEffect(() => {
    if (field.current) field.current.value = query
  }, [query])
  return (
    <form
      onSubmit={event => {
        event.preventDefault()
        void inbox.search(field.current?.value ?? '')
        // From now on, keys act on the results.
        field.current?.blur()
      }}
    >
      <TextField
        ref={field}
        className="integrations-inbox-search"
        label="Search mail"
        hidesLabel
        placeholder="Search mail"
        icon={<Search />}
        maxLength={200}
        data-inbox-search=""
        onKeyDown={({ key, currentTarget }) => key === 'Escape' && currentTarget.blur()}
      />
    </form>
  )
}
