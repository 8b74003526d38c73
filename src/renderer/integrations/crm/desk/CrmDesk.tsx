import { CircleCheck, Plus, RotateCw } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import type { Result } from '../../../../types'
import { Button, Dialog, EmptyState, IconButton, Spinner, usePoll } from '../../../ui'
import { CrmDeskLoading, CrmFailureScreen } from '../CrmStateScreens'
import { CrmImportPanel } from '../import/CrmImportPanel'
import { CrmStartActions } from '../import/CrmStartActions'
import { CsvButton } from '../import/CsvButton'
import type { Desk } from '../model/desk'
import { CrmPeopleTable } from './CrmPeopleTable'
import { DeskLine } from './DeskLine'
import { PersonPane } from './PersonPane'

const REFRESH_MS = 60_000

/** What the desk needs from its window. */
export interface DeskHost {
  onSignIn: () => void
  onConnectGmail: () => Promise<Result>
  onOpenLink: (url: string) => void
  onAskAgent?: (text: string) => void
}

export function CrmDesk({ desk, isOwnList, host }: { desk: Desk; isOwnList: boolean; host: DeskHost }) {
  const { rows, workspace, failure, view, selectedId, busy, isGmailOff, asksForGmail } = useStore(desk.state)
  const [isAdding, setAdding] = useState(false)
  const today = useMemo(() => rows?.filter(({ section }) => section !== 'waiting') ?? [], [rows])
  usePoll(desk.refresh, REFRESH_MS)
  useEffect(() => {
    void desk.refresh()
    // The person may return after connecting Gmail in the browser.
    window.addEventListener('focus', desk.refresh)
    return () => window.removeEventListener('focus', desk.refresh)
  }, [desk])

  if (!rows)
    return (
      <>
        {failure ? (
          <CrmFailureScreen failure={failure} onSignIn={host.onSignIn} onRetry={desk.refresh} />
        ) : (
          <CrmDeskLoading />
        )}
        <DeskLine desk={desk} />
      </>
    )

  const views = { today, all: rows }
  const index = views[view].findIndex(({ person }) => person.id === selectedId)
  const selected = views[view][index]
  const isViewer = workspace?.role === 'viewer'

  function onAdded(summary: string) {
    setAdding(false)
    desk.tell(summary)
    void desk.refresh()
  }

  async function connectGmail() {
    desk.closeGmailPrompt()
    const { error } = await host.onConnectGmail()
    if (error) desk.warn(error)
    else desk.tell('Finish connecting Gmail in your browser.')
  }

  const empty =
    rows.length > 0 ? (
      <EmptyState icon={<CircleCheck />} title="Done for today">
        Everybody has heard from you. They come back here when a follow-up is due.
      </EmptyState>
    ) : (
      <CrmStartActions
        {...{ desk, isViewer, isGmailOff, isOwnList, onAdded }}
        onConnectGmail={connectGmail}
        onAskAgent={host.onAskAgent}
      />
    )

  return (
    <>
      <div className="integrations-crm-bar">
        {(['today', 'all'] as const).map(name => (
          <Button
            key={name}
            look="quiet"
            size="small"
            aria-pressed={view === name}
            onClick={() => desk.showView(name)}
          >
            {name === 'today' ? 'Today' : 'All'} <small>{views[name].length}</small>
          </Button>
        ))}
        <p title={failure?.error}>{failure && 'Could not refresh. This is the list as it last was.'}</p>
        <IconButton
          label="Check for replies"
          icon={busy === 'checking' ? <Spinner /> : <RotateCw />}
          size="small"
          onClick={desk.checkReplies}
        />
        {!isViewer && (
          <>
            <CsvButton
              look="quiet"
              size="small"
              busy={busy === 'importing'}
              busyLabel="Adding..."
              disabled={busy === 'checking'}
              onFile={desk.upload}
            />
            <Button size="small" icon={<Plus />} onClick={() => setAdding(true)}>
              Add
            </Button>
          </>
        )}
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the key comes from a row or from the pane beside it */}
      <div className="integrations-crm-day" onKeyDown={({ key }) => key === 'Escape' && desk.select()}>
        <CrmPeopleTable
          key={view}
          rows={views[view]}
          selectedId={selectedId}
          onSelect={desk.select}
          empty={empty}
        />
        {selected && (
          <PersonPane
            key={selectedId}
            desk={desk}
            row={selected}
            nextId={(views[view][index + 1] ?? views[view][index - 1])?.person.id}
            isViewer={isViewer}
            onOpenLink={host.onOpenLink}
          />
        )}
      </div>
      <DeskLine desk={desk} />
      <Dialog open={isAdding} onOpenChange={setAdding} title="Add people">
        <CrmImportPanel desk={desk} onAdded={onAdded} />
      </Dialog>
      <Dialog
        open={asksForGmail}
        onOpenChange={desk.closeGmailPrompt}
        size="small"
        title="Connect Gmail to send"
        description="Emails go out from your own inbox, one person at a time. Your draft stays here."
        actions={
          <Button look="primary" onClick={connectGmail}>
            Connect Gmail
          </Button>
        }
      />
    </>
  )
}
