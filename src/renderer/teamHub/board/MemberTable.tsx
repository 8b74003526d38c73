/** The hub's usual list: one row for each actor, with its state and one thing to do. */
import { Moon, X } from 'lucide-react'
import { Fragment, memo, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { shallow } from 'zustand/shallow'
import { isInFlight } from '../../../lib/members/workCard/labels'
import { memberMergeLabel, memberMergeState } from '../../../lib/teamHub/mergeState'
import type { TeamHubSimRow } from '../../../lib/teamHub/model'
import { waitsOnPerson } from '../../../lib/teamHub/model/board/simState'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import { useWorkbench } from '../../frame'
import { memberStreamOf } from '../../members/memberStream'
import { Button, IconButton } from '../../ui'
import { type BoardControls, canWork, isAwake } from '../controls/boardControls'
import { KeepWorkingSwitch } from '../controls/KeepWorkingSwitch'
import { parseActorId } from '../state/actorId'
import { memberRunsOf } from '../state/memberRuns'
import { StateBadge, ToneChip } from './marks'
import './memberTable.css'
import { Portrait } from './Portrait'
import { memberRowPrimaryState, memberRowStatusLine, roleOf, toneOf } from './rowWords'
import { humanizeWorkLine } from './workLines'

export interface MemberTableProps {
  rows: readonly TeamHubSimRow[]
  controls: BoardControls
  onOpenRow(row: TeamHubSimRow): void
  onOpenMemberReview(row: TeamHubSimRow): void
  selectedActorId?: string
  /** Stands below the selected row. */
  selectedDetail?: ReactNode
}

export const MemberTable = ({
  rows,
  controls,
  onOpenRow,
  onOpenMemberReview,
  selectedActorId,
  selectedDetail,
}: MemberTableProps) => (
  <ul className="team-hub-table" data-team-hub-sim-table="true">
    {rows.map(row => (
      <Fragment key={row.actorId}>
        <MemberRow
          row={row}
          controls={controls}
          onOpenRow={onOpenRow}
          onOpenMemberReview={onOpenMemberReview}
          isSelected={row.actorId === selectedActorId}
        />
        {row.actorId === selectedActorId && selectedDetail && <li>{selectedDetail}</li>}
      </Fragment>
    ))}
  </ul>
)

interface RowProps extends Pick<MemberTableProps, 'controls' | 'onOpenRow' | 'onOpenMemberReview'> {
  row: TeamHubSimRow
  isSelected: boolean
}

/** The model makes new rows at every change. Each row listens to its own run, so a step redraws only one. */
const isSameRow = ({ row, ...one }: RowProps, { row: otherRow, ...other }: RowProps) =>
  shallow(one, other) && JSON.stringify(row) === JSON.stringify(otherRow)

const MemberRow = memo(function MemberRow({
  row,
  controls,
  onOpenRow,
  onOpenMemberReview,
  isSelected,
}: RowProps) {
  const workbench = useWorkbench()
  const { actorId } = row
  const { projectId, slug } = parseActorId(actorId)
  const runs = memberRunsOf(workbench).state
  const awake = useStore(runs, known => isAwake(row, known.awake))
  const operating = useStore(runs, known => known.operating.has(actorId))
  const card = useStore(memberStreamOf(workbench).memberCardsByKey, cards => cards[`${projectId}:${slug}`])
  const action = useStore(controls.state, ({ rowActions }) => rowActions[actorId])
  const isSaving = useStore(controls.state, ({ alwaysOnBusy }) => alwaysOnBusy.has(actorId))
  const isAnswering = useStore(controls.state, ({ review }) => review.actorId === actorId)
  const gate = useStore(controls.state, ({ review }) => (review.cleared.has(actorId) ? null : row.reviewGate))

  const word = memberRowPrimaryState(row, action, awake, operating)

  const isLocal = row.source === 'local'
  const isUp = awake || operating
  const step = operating && isInFlight(card) && (card?.tools[0] || card?.thinking || card?.goal)
  const pressed = action?.label !== word && action?.label
  const now = step ? humanizeWorkLine(step) : pressed || humanizeWorkLine(row.now)
  const status = memberRowStatusLine(row, word, operating)
  const merge = memberMergeState(row.merge)
  const primary = { size: 'small', 'data-team-hub-member-primary-action': 'true' } as const

  return (
    <li
      className="team-hub-row"
      data-tint={toneOf(word)}
      data-selected={isSelected || undefined}
      data-team-hub-sim-row={actorId}
      data-team-hub-team-overview-row={actorId}
      data-team-hub-sim-state={row.state}
      data-team-hub-sim-goal={row.goal}
      data-team-hub-sim-now={row.now}
      data-team-hub-sim-proof={row.proof}
      data-team-hub-sim-wake={row.wake}
      data-team-hub-member-source={row.source}
      data-team-hub-member-label={row.member}
      data-team-hub-member-primary-state={word}
    >
      <button
        type="button"
        className="team-hub-row-main"
        aria-current={isSelected}
        data-team-hub-member-reality="true"
        onClick={() => onOpenRow(row)}
      >
        <Portrait actorId={actorId} isWorking={operating} />
        <span className="team-hub-stack">
          <span className="team-hub-row-head">
            <strong>{row.member}</strong> <StateBadge state={word} since={row.workingSince} />{' '}
            {merge.state !== 'none' && (
              <ToneChip
                label={memberMergeLabel(merge)}
                tone={merge.state === 'needs_merge' ? 'warm' : 'quiet'}
              />
            )}{' '}
            <small>{joinParts([roleOf(row), row.source === 'backend' && 'Cloud'])}</small>
          </span>
          <span className="team-hub-two-lines" title={joinParts([now, status])}>
            {now} {status && <small>· {status}</small>}
          </span>
        </span>
      </button>
      {isLocal && (
        <KeepWorkingSwitch
          actorId={actorId}
          member={row.member}
          alwaysOn={row.alwaysOn}
          busy={isSaving}
          blockedLine={canWork(row) ? undefined : 'Needs a one-on-one'}
          onChange={on => controls.setAlwaysOn(actorId, on)}
        />
      )}
      <span className="team-hub-row-actions">
        {isLocal && isUp && (
          <IconButton
            label={`Sleep ${row.member}`}
            icon={<Moon />}
            size="small"
            onClick={() => controls.stopWorkFromBoard(row)}
          />
        )}
        {gate && (
          <IconButton
            label={`Pass on ${row.member}'s proposal`}
            icon={<X />}
            size="small"
            disabled={isAnswering}
            onClick={() => controls.passMemberReviewFromBoard(row)}
          />
        )}
        {gate ? (
          <Button
            {...primary}
            look="primary"
            busy={isAnswering}
            title={gate.headline}
            onClick={() => controls.acceptMemberReviewFromBoard(row)}
          >
            Accept
          </Button>
        ) : isLocal && !isUp && row.state !== 'Working' && !waitsOnPerson(row.state) ? (
          <Button
            {...primary}
            aria-label={`Wake ${row.member}`}
            onClick={() => {
              // The workbench shows the steps of the wake.
              onOpenRow(row)
              void controls.startMemberFromBoard(row, awake)
            }}
          >
            Wake
          </Button>
        ) : (
          <Button
            {...primary}
            onClick={() => (row.action === 'Review proof' ? onOpenMemberReview : onOpenRow)(row)}
          >
            {row.action}
          </Button>
        )}
      </span>
    </li>
  )
}, isSameRow)
