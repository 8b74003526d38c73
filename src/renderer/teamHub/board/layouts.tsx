/** Five compact ways to see the same rows. Each row is one button. */
import type { ComponentType } from 'react'
import { simStateRank, type TeamHubSimRow, type TeamHubSimState } from '../../../lib/teamHub/model'
import { waitsOnPerson } from '../../../lib/teamHub/model/board/simState'
import './layouts.css'
import { count, sortedBy } from '../../../lib/base/lists'
import { MemberTable, type MemberTableProps } from './MemberTable'
import { Dot, Elapsed, StateBadge } from './marks'
import { metaLine, roleOf, type Tone, toneOf } from './rowWords'
import { humanizeWorkLine } from './workLines'

interface LayoutProps {
  rows: readonly TeamHubSimRow[]
  onOpenRow(row: TeamHubSimRow): void
}

const COLUMNS: { title: string; states: TeamHubSimState[] }[] = [
  { title: 'Needs you', states: ['Needs you', 'Blocked'] },
  { title: 'Working', states: ['Working', 'Waiting'] },
  { title: 'Ready', states: ['Ready', 'Done'] },
]

const LAYOUTS = new Map<string, ComponentType<LayoutProps>>(
  Object.entries({
    board: BoardLayout,
    org: OrgLayout,
    terminal: TerminalLayout,
    bridge: BridgeLayout,
    game: GameLayout,
  }),
)

export function TeamHubLayoutView({ mode, ...table }: MemberTableProps & { mode: string }) {
  const Layout = LAYOUTS.get(mode)
  if (!Layout) return <MemberTable {...table} />
  return table.rows.length > 0 ? (
    <div className="team-hub-layout" data-team-hub-view={mode}>
      <Layout rows={table.rows} onOpenRow={table.onOpenRow} />
    </div>
  ) : null
}

function BoardLayout({ rows, onOpenRow }: LayoutProps) {
  return (
    <div className="team-hub-cards">
      {COLUMNS.map(({ title, states }) => {
        const held = rows.filter(row => states.includes(row.state))
        return (
          <section key={title} className="team-hub-column" aria-label={title}>
            <h3>
              {title} <small>{held.length}</small>
            </h3>
            {held.map(row => (
              <BoardMemberCard key={row.actorId} row={row} onOpen={() => onOpenRow(row)} />
            ))}
            {held.length === 0 && <small>Quiet</small>}
          </section>
        )
      })}
    </div>
  )
}

const BoardMemberCard = ({ row, onOpen }: { row: TeamHubSimRow; onOpen(): void }) => (
  <button type="button" className="team-hub-card" data-tint={toneOf(row.state)} onClick={onOpen}>
    <span className="team-hub-spread">
      <strong>{row.member}</strong>
      <StateBadge state={row.state} since={row.workingSince} />
    </span>
    <span>{humanizeWorkLine(row.now)}</span>
    <small>{metaLine(row)}</small>
  </button>
)

function OrgLayout({ rows, onOpenRow }: LayoutProps) {
  const ordered = sortedBy(
    rows,
    row => simStateRank(row.state),
    row => Number(row.member.toLowerCase() !== 'nuvro'),
  )
  return (
    <>
      <h3>
        Team{' '}
        <small>
          {count(rows, row => row.state === 'Working')} working · {count(rows, needsPerson)} need you
        </small>
      </h3>
      <div className="team-hub-cards">
        {ordered.map(row => (
          <OrgLayoutCard key={row.actorId} row={row} onOpen={() => onOpenRow(row)} />
        ))}
      </div>
    </>
  )
}

const OrgLayoutCard = ({ row, onOpen }: { row: TeamHubSimRow; onOpen(): void }) => (
  <button
    type="button"
    className="team-hub-card"
    data-tint={toneOf(row.state)}
    data-team-hub-org-card={row.actorId}
    title={row.actorKind === 'member' ? `Open chat with ${row.member}` : `Open ${row.member}`}
    onClick={onOpen}
  >
    <span className="team-hub-spread">
      <Dot tone={markTone(row)} />
      <strong>{row.member}</strong>
      <StateBadge state={row.state} since={row.workingSince} />
    </span>
    <small data-team-hub-org-role="true">{roleOf(row)}</small>
    <span className="team-hub-two-lines">{humanizeWorkLine(row.now)}</span>
    <small className="team-hub-spread">
      <span data-team-hub-org-engine="true">{row.engine || '-'}</span>
      <span data-team-hub-org-chat-entry="true">Chat</span>
    </small>
  </button>
)

function TerminalLayout({ rows, onOpenRow }: LayoutProps) {
  return (
    <div className="team-hub-terminal">
      <h3>
        team.pulse <small>{rows.length} members</small>
      </h3>
      {rows.map((row, index) => (
        <button key={row.actorId} type="button" className="team-hub-line" onClick={() => onOpenRow(row)}>
          <small>{String(index + 1).padStart(2, '0')}</small>
          <span>{row.member}</span>
          <StateText row={row} marker="data-team-hub-terminal-elapsed" />
          <small>
            {humanizeWorkLine(row.now)} · {metaLine(row)}
          </small>
        </button>
      ))}
    </div>
  )
}

function BridgeLayout({ rows, onOpenRow }: LayoutProps) {
  const seat = rows.find(needsPerson) ?? rows.find(row => row.state === 'Working') ?? rows[0]!
  return (
    <div className="team-hub-bridge">
      <button
        type="button"
        className="team-hub-card"
        data-tint={toneOf(seat.state)}
        onClick={() => onOpenRow(seat)}
      >
        <small className="team-hub-spread">
          <span>Command seat</span>
          {seat.state === 'Working' && <StateText row={seat} marker="data-team-hub-bridge-elapsed" />}
        </small>
        <strong>{seat.member}</strong>
        <span className="team-hub-two-lines">{seat.now}</span>
        <small>{metaLine(seat)}</small>
      </button>
      <div>
        {rows.map(row => (
          <button key={row.actorId} type="button" className="team-hub-line" onClick={() => onOpenRow(row)}>
            <i data-tone={markTone(row)} />
            <strong>{row.member}</strong>
            <small>
              <StateText row={row} marker="data-team-hub-bridge-row-elapsed" /> · {row.wake}
            </small>
          </button>
        ))}
      </div>
    </div>
  )
}

function GameLayout({ rows, onOpenRow }: LayoutProps) {
  return (
    <div className="team-hub-game">
      <header>
        {['Member', 'Pulse', 'Now', 'Action'].map(title => (
          <small key={title}>{title}</small>
        ))}
      </header>
      {rows.map(row => (
        <button key={row.actorId} type="button" className="team-hub-line" onClick={() => onOpenRow(row)}>
          <span className="team-hub-stack">
            <strong>{row.member}</strong>
            <small>{row.goal}</small>
          </span>
          <StateText row={row} marker="data-team-hub-game-elapsed" />
          <span>{humanizeWorkLine(row.now)}</span>
          <span className="team-hub-badge" data-tone="muted">
            {row.action}
          </span>
        </button>
      ))}
    </div>
  )
}

const StateText = ({ row, marker }: { row: TeamHubSimRow; marker: string }) => (
  <span data-tone={needsPerson(row) ? 'accent' : toneOf(row.state)}>
    {row.state}
    {row.state === 'Working' && <Elapsed since={row.workingSince} marker={marker} />}
  </span>
)

const needsPerson = (row: TeamHubSimRow) => waitsOnPerson(row.state)

const markTone = (row: TeamHubSimRow): Tone =>
  row.state === 'Working' ? 'success' : needsPerson(row) ? 'warning' : 'dim'
