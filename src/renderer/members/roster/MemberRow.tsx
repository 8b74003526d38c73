import { SquarePen } from 'lucide-react'
import './memberRow.css'
import { memo } from 'react'
import { shallow } from 'zustand/shallow'
import { IconButton } from '../../ui'
import { TimeSince } from '../../ui/TimeSince'
import { teammatePresence } from './presence'
import type { RosterRow } from './rosterRows'
import { TeammatePortrait } from './TeammatePortrait'
import { TeammateStatusControl } from './TeammateStatusControl'

export interface MemberRowProps {
  row: RosterRow
  isSelected: boolean
  isDashboardOpen: boolean
  /** Its desk has an answer that the person hasn't seen. */
  isUnread: boolean
  usefulRuns: string
  onSelect: (slug: string) => void
  onNewChat: (slug: string) => void
  onToggleDashboard: (slug: string) => void
}

/** The rows are all made anew with each step of a run; only the one that has changed is drawn again. */
export const MemberRow = memo(
  function MemberRow({ row, isSelected, isDashboardOpen, isUnread, usefulRuns, ...on }: MemberRowProps) {
    const { slug, name, role, preview, activity, present, updatedAt } = row
    const presence = teammatePresence(row, present)
    const isAsking = row.turn === 'needs_you' || row.loopStatus?.state === 'needs_you'
    const isQuiet = presence.kind === 'sleeping' || presence.kind === 'awake'
    const state = isQuiet ? isAsking && 'Needs you' : presence.label
    const line = activity || preview || role
    return (
      <div
        className="members-row"
        data-member={slug}
        data-selected={isSelected || undefined}
        data-unread={isUnread || undefined}
      >
        <button
          type="button"
          className="members-row-main"
          data-option=""
          aria-current={isSelected ? 'page' : undefined}
          title={[name, role, usefulRuns].filter(Boolean).join(' · ')}
          onClick={() => on.onSelect(slug)}
        >
          <TeammatePortrait slug={slug} presence={presence.kind} />
          <strong>{name}</strong>
          <time>{isUnread ? 'New' : updatedAt && <TimeSince time={updatedAt} />}</time>
          <small>
            {state && <em data-state={state}>{state}</em>}
            {line && line !== state && (state ? ` · ${line}` : line)}
          </small>
        </button>
        <IconButton
          className="members-row-new"
          size="small"
          label={`New chat with ${name}`}
          icon={<SquarePen />}
          onClick={() => on.onNewChat(slug)}
        />
        <TeammateStatusControl
          member={row}
          working={present}
          open={isDashboardOpen}
          onClick={() => on.onToggleDashboard(slug)}
        />
      </div>
    )
  },
  ({ row: before, ...propsBefore }, { row, ...props }) => shallow(before, row) && shallow(propsBefore, props),
)
