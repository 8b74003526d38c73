import { useEffect, useRef, useState } from 'react'
import './memberConversationList.css'
import { TextField } from '../../ui'
import type { MemberChatEntry } from './memberChatLists'
import { optionListKeyDown } from './optionListKeyDown'

const PAGE = 20
const SEARCHED_ABOVE = 6

export interface MemberConversationListProps {
  id: string
  memberName: string
  chats: readonly MemberChatEntry[]
  recent: readonly MemberChatEntry[]
  /** Every chat instead of the recent ones. */
  all: boolean
  /** Empty for the main chat. */
  currentId: string
  onChoose: (threadId?: string) => void
  onViewAll: () => void
  onCollapse: () => void
}

export function MemberConversationList(props: MemberConversationListProps) {
  const { id, memberName, chats, recent, all, currentId, onChoose } = props
  const [{ typed, pages }, setSearch] = useState({ typed: '', pages: 1 })
  const group = useRef<HTMLFieldSetElement>(null)
  useEffect(() => {
    if (all) group.current?.querySelector<HTMLElement>('input, button')?.focus({ preventScroll: true })
  }, [all])

  const isSearched = all && chats.length + 1 > SEARCHED_ABOVE
  const query = isSearched ? typed.trim().toLowerCase() : ''
  const found = all ? chats.filter(({ title }) => title.toLowerCase().includes(query)) : recent
  const entries = [
    ...('main chat'.includes(query) ? [{ id: '', title: 'Main chat' }] : []),
    ...found.slice(0, all ? pages * PAGE : PAGE),
  ]
  return (
    <fieldset
      ref={group}
      id={id}
      className="members-conversations"
      aria-label={`${memberName} conversations`}
      onKeyDown={event => {
        if (event.key !== 'Escape') return optionListKeyDown(event)
        event.stopPropagation()
        props.onCollapse()
      }}
    >
      {isSearched && (
        <TextField
          hidesLabel
          label={`Search chats with ${memberName}`}
          placeholder="Search chats"
          value={typed}
          onChange={({ target }) => setSearch({ typed: target.value, pages: 1 })}
        />
      )}
      <div data-scrolls={isSearched || undefined}>
        {entries.map(entry => (
          <button
            key={entry.id}
            type="button"
            data-option=""
            title={entry.title}
            aria-current={entry.id === currentId ? 'page' : undefined}
            onClick={() => onChoose(entry.id || undefined)}
          >
            {entry.title}
          </button>
        ))}
        {entries.length === 0 && <p role="status">No matching chats.</p>}
        {all && found.length > pages * PAGE && (
          <button type="button" onClick={() => setSearch({ typed, pages: pages + 1 })}>
            Show more
          </button>
        )}
        {!all && chats.length > recent.length && (
          <button type="button" onClick={props.onViewAll}>
            View all chats
          </button>
        )}
      </div>
    </fieldset>
  )
}
