import { Send, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { textOf } from '../../../../lib/base/json/fields'
import { isHttpUrl } from '../../../../lib/base/text/webAddress'
import type { CrmDraft } from '../../../../types'
import { Button, IconButton } from '../../../ui'
import type { Desk } from '../model/desk'
import { type DeskRow, emailKindOf, groupLabel, nameOf, preparedDraft } from '../model/deskRows'
import { CrmDraftField } from './CrmDraftField'
import { focusPerson } from './CrmPeopleTable'
import { CrmPersonInitials } from './CrmPersonInitials'
import './personPane.css'

export interface PersonPaneProps {
  desk: Desk
  row: DeskRow
  /** The row to focus when this person leaves the list. */
  nextId?: string
  isViewer: boolean
  onOpenLink: (url: string) => void
}

/** Why to write to this person, and the email for them. */
export function PersonPane({ desk, row, nextId, isViewer, onOpenLink }: PersonPaneProps) {
  const { person, section } = row
  const rowIds = useRef<(string | undefined)[]>([])
  rowIds.current = [person.id, nextId]
  // If the pane closes with the focus, that returns to the list.
  useEffect(
    () => () => {
      if (document.activeElement === document.body) rowIds.current.some(focusPerson)
    },
    [],
  )
  const outgoing = useStore(desk.state, state => state.outgoing)
  const draft = useStore(desk.state, state => state.edits[person.id]) ?? preparedDraft(row)
  const edit = (change: Partial<CrmDraft>) => desk.edit(person.id, { ...draft, ...change })
  const kind = isViewer ? undefined : emailKindOf(row)
  const isLeaving = outgoing?.id === person.id
  const sources = Object.entries({
    'Open the source': person.triggerUrl,
    'Where the address is from': person.emailSourceUrl,
  })

  function onKeyDown(event: KeyboardEvent) {
    if (kind && event.key === 'Enter' && (event.metaKey || event.ctrlKey)) desk.send()
  }

  return (
    <aside className="integrations-crm-person" aria-label={nameOf(person)} onKeyDown={onKeyDown}>
      <header>
        <CrmPersonInitials name={nameOf(person)} size="large" />
        <div>
          <h2>{nameOf(person)}</h2>
          <p>{[person.role, person.company].filter(Boolean).join(' at ')}</p>
        </div>
        <IconButton label="Close" icon={<X />} size="small" onClick={() => desk.select()} />
      </header>
      <div className="integrations-crm-person-body">
        {person.replySnippet && <blockquote>{textOf(person.replySnippet)}</blockquote>}
        <dl>
          <Fact label="Email" texts={[person.email]} />
          <Fact label="Group" texts={[groupLabel(person.group)]} />
          <Fact label="Why now" texts={[person.trigger]} />
          <Fact label="Why them" texts={person.why} />
          <Fact label="Doubts" texts={[person.doubts]} />
          <Fact label="Last touch" texts={[row.lastTouch]} />
          <Fact label="Next step" texts={[row.nextStep]} />
          {sources.map(
            ([label, url]) =>
              url &&
              isHttpUrl(url) && (
                <dd key={label}>
                  <button type="button" title={url} onClick={() => onOpenLink(url)}>
                    {label}
                  </button>
                </dd>
              ),
          )}
        </dl>
        {kind && (
          <div className="integrations-crm-draft">
            <CrmDraftField
              label="Subject"
              placeholder="Subject"
              isSingleLine
              value={draft.subject}
              disabled={isLeaving || kind === 'followup'}
              onChange={subject => edit({ subject })}
            />
            <CrmDraftField
              label="Email text"
              placeholder="Write your email"
              value={draft.body}
              disabled={isLeaving}
              onChange={body => edit({ body })}
            />
          </div>
        )}
      </div>
      {!isViewer && (
        <footer>
          {section === 'replies' ? (
            <Button look="primary" onClick={() => desk.mark(row, 'handled')}>
              Mark as handled
            </Button>
          ) : (
            <Button look="quiet" disabled={isLeaving} onClick={() => desk.mark(row, 'skip')}>
              Skip
            </Button>
          )}
          {kind && (
            <Button look="primary" icon={<Send />} busy={!!outgoing} onClick={desk.send}>
              {kind === 'first' ? 'Send' : 'Send follow-up'}
            </Button>
          )}
        </footer>
      )}
    </aside>
  )
}

const Fact = ({ label, texts }: { label: string; texts: string[] }) =>
  texts.some(Boolean) && (
    <>
      <dt>{label}</dt>
      <dd>{texts.join('\n')}</dd>
    </>
  )
