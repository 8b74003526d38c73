/** Parts shared by several of the world's panels. */
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../ui'
import type { Reading } from '../model/freshness'
import type { Visit } from '../model/visit'

export interface OfVisit {
  visit: Visit
}

interface WhenReadProps<Found> {
  reading: Reading<Found> | undefined
  loading: string
  unavailable: ReactNode
  children(found: Found): ReactNode
}

export function WhenRead<Found>({ reading, loading, unavailable, children }: WhenReadProps<Found>) {
  if (!reading) return null
  if (reading.status === 'ready') return children(reading)
  return <Note>{reading.status === 'loading' ? loading : unavailable}</Note>
}

export const Note = ({ children }: { children: ReactNode }) => (
  <p className="world-note" role="status">
    {children}
  </p>
)

export const Problem = ({ text }: { text: string }) =>
  text && (
    <p className="world-problem" role="alert">
      {text}
    </p>
  )

export const ChatError = ({ visit }: OfVisit) => (
  <Problem text={useStore(visit.around.state, state => state.chatError)} />
)

interface PagesProps<Item> {
  items: readonly Item[]
  perPage: number
  page: number
  onTurn(page: number): void
  children(item: Item): ReactNode
}

export function Pages<Item>({ items, perPage, page, onTurn, children }: PagesProps<Item>) {
  const pages = Math.ceil(items.length / perPage)
  return (
    <>
      <ul className="world-rows">{items.slice(page * perPage, (page + 1) * perPage).map(children)}</ul>
      {pages > 1 && (
        <div className="world-line world-pages">
          <Button size="small" disabled={page === 0} onClick={() => onTurn(page - 1)}>
            Previous
          </Button>
          <span>
            {page + 1} / {pages}
          </span>
          <Button size="small" disabled={page === pages - 1} onClick={() => onTurn(page + 1)}>
            Next
          </Button>
        </div>
      )}
    </>
  )
}

interface RowProps {
  title: string
  picture?: ReactNode
  isSelected?: boolean
  onChoose(): void
  children?: ReactNode
}

export const Row = ({ title, picture, isSelected, onChoose, children }: RowProps) => (
  <li className="world-row" aria-current={isSelected || undefined}>
    {picture}
    <div>
      <button type="button" onClick={onChoose}>
        {title}
      </button>
      {children}
    </div>
  </li>
)

export function RequestField({
  visit: { around },
  draftKey,
  maxLength,
}: OfVisit & { draftKey: string; maxLength: number }) {
  const text = useStore(around.state, state => state.drafts[draftKey] ?? '')
  return (
    <textarea
      className="world-field"
      aria-label="Request"
      placeholder="What would you like done?"
      rows={3}
      maxLength={maxLength}
      value={text}
      onChange={({ target }) => around.writeDraft(draftKey, target.value)}
    />
  )
}

export const Facts = ({ facts }: { facts: Record<string, ReactNode> }) => (
  <dl className="world-facts">
    {Object.entries(facts).map(([name, value]) => (
      <div key={name}>
        <dt>{name}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
)
