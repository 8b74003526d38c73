/** biome-ignore-all lint/a11y: a windowed list can't hold a table's elements, so roles stand in; the name is the row's button */
import { ArrowRight, AtSign, CircleDot, Clock, Globe, User, Zap } from 'lucide-react'
import type { KeyboardEvent, ReactNode } from 'react'
import { WindowedList } from '../../../ui'
import { type DeskRow, groupLabel, nameOf, peopleCount, SECTIONS } from '../model/deskRows'
import { CrmPersonInitials } from './CrmPersonInitials'
import './peopleTable.css'

const COLUMNS = {
  Person: User,
  Email: AtSign,
  Group: Globe,
  Status: CircleDot,
  'Why now': Zap,
  'Last touch': Clock,
  'Next step': ArrowRight,
}

export interface CrmPeopleTableProps {
  rows: DeskRow[]
  selectedId?: string
  onSelect: (id: string) => void
  /** Shown instead of a table without rows. */
  empty: ReactNode
}

export function CrmPeopleTable({ rows, selectedId, onSelect, empty }: CrmPeopleTableProps) {
  if (rows.length === 0) return <div className="integrations-crm-centre">{empty}</div>
  // The only row in the tab order, from which the arrow keys go on: else hundreds of rows would come before the
  // person's pane.
  const tabStop = rows.find(({ person }) => person.id === selectedId) ?? rows[0]!

  const header = (
    <div className="integrations-crm-row" role="row" aria-rowindex={1} data-head="">
      {Object.entries(COLUMNS).map(([label, Icon]) => (
        <span key={label} role="columnheader">
          <Icon />
          {label}
        </span>
      ))}
    </div>
  )
  return (
    <div
      className="integrations-crm-table"
      role="table"
      aria-label="People"
      aria-rowcount={rows.length + 1}
      onKeyDown={stepToNeighbour}
    >
      <WindowedList
        label="People"
        role="rowgroup"
        items={rows}
        idOf={({ person }) => person.id}
        guessHeight={() => 40}
        header={header}
        renderRow={({ person, section, lastTouch, nextStep, isPressing }, index) => (
          <div
            className="integrations-crm-row"
            role="row"
            aria-rowindex={index + 2}
            onClick={() => onSelect(person.id)}
          >
            <span role="cell">
              <CrmPersonInitials name={nameOf(person)} />
              <button
                type="button"
                tabIndex={person.id === tabStop.person.id ? 0 : -1}
                aria-current={person.id === selectedId || undefined}
              >
                {nameOf(person)}
              </button>
            </span>
            <span role="cell">{person.email}</span>
            <span role="cell">{person.group && <small>{groupLabel(person.group)}</small>}</span>
            <span role="cell">
              <mark data-section={section}>{SECTIONS[section]}</mark>
            </span>
            <span role="cell" title={person.trigger}>
              {person.trigger}
            </span>
            <span role="cell">{lastTouch}</span>
            <span role="cell">{isPressing ? <strong>{nextStep}</strong> : nextStep}</span>
          </div>
        )}
      />
      <footer>{peopleCount(rows.length)}</footer>
    </div>
  )
}

/** Returns whether the person is in the table. */
export function focusPerson(id = ''): boolean {
  const name = document.querySelector<HTMLElement>(
    `.integrations-crm-table [data-row="${CSS.escape(id)}"] button`,
  )
  name?.focus()
  return name !== null
}

function stepToNeighbour(event: KeyboardEvent): void {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
  const row = (event.target as Element).closest('[data-row]')
  const neighbour = event.key === 'ArrowDown' ? row?.nextElementSibling : row?.previousElementSibling
  const name = neighbour?.querySelector('button')
  if (!name) return
  event.preventDefault()
  name.focus()
  name.click()
}
