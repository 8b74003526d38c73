import { ChevronDown } from 'lucide-react'
import { useStore } from 'zustand'
import type { TeamHubSimRow } from '../../../lib/teamHub/model'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import { useWorkbench } from '../../frame'
import { Button, Menu, MenuChoice, MenuChoices, MenuHeading } from '../../ui'
import { Fold } from '../board/marks'
import { memberRunsOf } from '../state/memberRuns'
import { type BoardControls, sortTeam } from './boardControls'
import type { TeamAction } from './reducers'
import './teamBatchControls.css'
import { WAKE_CHOICES } from './wakeChoices'

interface TeamBatchControlsProps {
  /** The rows that the search leaves. */
  rows: readonly TeamHubSimRow[]
  controls: BoardControls
  isLoopPaused: boolean
}

export function TeamBatchControls({ rows, controls, isLoopPaused }: TeamBatchControlsProps) {
  const awakeIds = useStore(memberRunsOf(useWorkbench()).state, runs => runs.awake)
  const batch = useStore(controls.state, state => state.batch)
  const { label } = useStore(controls.state, state => state.wakeChoice.options)
  const { visible, operable, awake, sleepy, contractBlocked, backendOnly } = sortTeam(rows, awakeIds)
  if (visible.length === 0) return null

  const standing = joinParts([
    isLoopPaused && 'Loop paused',
    `${awake.length} awake`,
    `${sleepy.length} ready to wake`,
    `${operable.length} local Codex ready`,
    contractBlocked > 0 && `${contractBlocked} contract-blocked`,
    backendOnly > 0 && `${backendOnly} backend-only`,
  ])
  // "Sleep" is never disabled: it is how the person stops the others.
  const press = (action: TeamAction) => ({
    busy: batch.action === action,
    onClick: () => controls.runTeamBatchAction(action, rows, isLoopPaused),
  })
  return (
    <Fold
      title="Whole team"
      note={joinParts([isLoopPaused && 'Loop paused', `${awake.length} of ${visible.length} keep working`])}
      data-team-hub-team-controls="true"
    >
      <div
        className="team-hub-batch"
        data-team-hub-team-batch-controls="true"
        data-team-hub-team-visible-count={visible.length}
        data-team-hub-team-operable-count={operable.length}
        data-team-hub-team-local-blocked-count={contractBlocked}
        data-team-hub-team-backend-only-count={backendOnly}
        data-team-hub-team-awake-count={awake.length}
        data-team-hub-team-sleep-count={sleepy.length}
        data-team-hub-team-loop-paused={String(isLoopPaused)}
      >
        <p
          role="status"
          data-tone={batch.kind === 'failed' ? 'danger' : 'muted'}
          data-team-hub-team-batch-status="true"
        >
          {batch.notice || standing}
        </p>
        <Button
          {...press('operate')}
          aria-label="Run team once"
          disabled={operable.length === 0}
          data-team-hub-team-operate-action="true"
        >
          {batch.action === 'operate' ? 'Running' : 'Run team once'}
        </Button>
        <Button
          {...press('wake')}
          aria-label={`Wake visible team for ${label}`}
          data-team-hub-team-wake-action="true"
        >
          {batch.action === 'wake' ? 'Waking' : 'Wake team'}
        </Button>
        <Button {...press('sleep')} aria-label="Sleep visible team" data-team-hub-team-sleep-action="true">
          {batch.action === 'sleep' ? 'Sleeping' : 'Sleep team'}
        </Button>
        <Menu trigger={<Button look="quiet" icon={<ChevronDown />}>{`A wake lasts ${label}`}</Button>}>
          <MenuHeading>For one member as for all</MenuHeading>
          <MenuChoices
            value={label}
            onChange={chosen =>
              controls.chooseWake(WAKE_CHOICES.find(({ options }) => options.label === chosen)!)
            }
          >
            {WAKE_CHOICES.map(({ options }) => (
              <MenuChoice key={options.label} value={options.label}>
                {options.label}
              </MenuChoice>
            ))}
          </MenuChoices>
        </Menu>
      </div>
    </Fold>
  )
}
