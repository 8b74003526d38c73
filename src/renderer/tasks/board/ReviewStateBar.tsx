import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../../frame'
import { Button } from '../../ui'
import type { TaskBoardItem } from '../model/boardState'
import { type ReviewCapabilityLane, type ReviewStates, readReviewStates } from '../model/reviewLanes'
import { withShortIds } from '../model/taskLines'
import { useBoardSession, useBoardState } from './boardContext'

interface ReviewStateBarProps {
  lanes: readonly ReviewCapabilityLane[]
  total: number
  /** Empty for all. */
  chosen: string
  onChoose: (laneId: string) => void
}

/** Narrows the review to one of its states, and accepts what agents have certified. */
export function ReviewStateBar({ lanes, total, chosen, onChoose }: ReviewStateBarProps) {
  const { board, policy } = useBoardSession()
  const autoApprove = useStore(policy, choices => choices.autoApprove)
  const isApproving = useBoardState(state => state.approving > 0)
  function switchAutoApprove(isOn: boolean): void {
    policy.setState({ autoApprove: isOn })
    if (isOn) void board.refreshTaskBoard()
  }
  return (
    <div className="tasks-bar">
      {lanes.length > 0 && (
        <div className="tasks-review-states" data-task-review-capability-lanes="true">
          <Button
            look="quiet"
            size="small"
            title="All that waits for a review"
            aria-pressed={!chosen}
            data-task-review-capability-lane="all"
            data-task-review-capability-safe="false"
            onClick={() => onChoose('')}
          >
            All <small>{total}</small>
          </Button>
          {lanes.map(({ id, label, count, detail, safeForAgent, humanAcceptOnly }) => (
            <Button
              key={id}
              look="quiet"
              size="small"
              title={`${withShortIds(detail)}${safeForAgent ? '\nAn agent can take this on.' : humanAcceptOnly ? '\nOnly you can decide.' : ''}`}
              aria-pressed={id === chosen}
              data-task-review-capability-lane={id}
              data-task-review-capability-safe={safeForAgent}
              onClick={() => onChoose(id)}
            >
              {label} <small>{count}</small>
            </Button>
          ))}
        </div>
      )}
      <label
        className="tasks-auto-approve"
        title="Accept tasks that agents have certified without asking you"
      >
        <input
          type="checkbox"
          checked={autoApprove}
          onChange={({ target }) => switchAutoApprove(target.checked)}
        />
        Auto-approve
      </label>
      <Button size="small" busy={isApproving} onClick={board.approveCertifiedNow}>
        Approve certified
      </Button>
    </div>
  )
}

/** Asks the tool while the review is in view, and again when a task in it has changed. */
export function useReviewStates(
  isShown: boolean,
  waiting: readonly TaskBoardItem[],
): ReviewStates | undefined {
  const { bridge } = useWorkbench()
  const firstProject = useBoardState(({ rows }) => rows.find(({ projection }) => projection)?.project)
  const [states, setStates] = useState<ReviewStates>()
  const versions = isShown
    ? waiting.map(({ key, task }) => `${key}@${task.current_version}`).join()
    : undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: a refresh that changed nothing must not start the tool
  useEffect(() => {
    if (versions === undefined || !firstProject) return
    let isWanted = true
    const projects = waiting.length > 0 ? [...new Set(waiting.map(({ project }) => project))] : [firstProject]
    void readReviewStates(bridge, projects, () => isWanted).then(read => isWanted && setStates(read))
    return () => {
      isWanted = false
    }
  }, [bridge, versions, firstProject?.id])
  return states
}
