/** Rows and cards that can open a screen of their own. */
import { useState } from 'react'
import type { AppColumn, AppListItem } from '../../../types'
import { Button } from '../../ui'
import { Dot } from './cards/Dot'
import { useScreenHost } from './screenHost'

/** A board may be a table of thousands of rows. */
const CARDS_AT_A_TIME = 50

export function ItemList({ items }: { items: AppListItem[] }) {
  const { opener } = useScreenHost()
  return (
    <div className="apps-list">
      {items.map((item, index) => {
        const open = opener(item.id, item.title)
        return (
          <button key={index} type="button" className="apps-item" disabled={!open} onClick={open}>
            <Dot color={item.accent} />
            <ItemWords {...item} />
            {open && <span aria-hidden>›</span>}
          </button>
        )
      })}
    </div>
  )
}

export const Board = ({ columns }: { columns: AppColumn[] }) => (
  <div className="apps-board">
    {columns.map((column, index) => (
      <BoardColumn key={index} {...column} />
    ))}
  </div>
)

function BoardColumn({ title, accent, items }: AppColumn) {
  const { opener } = useScreenHost()
  const [shown, setShown] = useState(CARDS_AT_A_TIME)
  return (
    <section className="apps-board-column" aria-label={title}>
      <header>
        <Dot color={accent} />
        <b>{title}</b>
        <span className="apps-caption">{items.length.toLocaleString()}</span>
      </header>
      {items.slice(0, shown).map((item, index) => {
        const open = opener(item.id, item.title)
        return (
          <button key={index} type="button" className="apps-item" disabled={!open} onClick={open}>
            <ItemWords {...item} />
          </button>
        )
      })}
      {items.length === 0 && <div className="apps-empty">Empty</div>}
      {items.length > shown && (
        <Button look="quiet" size="small" onClick={() => setShown(shown + CARDS_AT_A_TIME)}>
          Show more
        </Button>
      )}
    </section>
  )
}

const ItemWords = ({ title, subtitle, meta }: AppListItem) => (
  <>
    <span className="apps-lines">
      <b title={title}>{title}</b>
      {subtitle && <small>{subtitle}</small>}
    </span>
    {meta && <span className="apps-badge">{meta}</span>}
  </>
)
