/** The command-line tool names the states of a review, and says which tasks are in each. */
import type { Bridge } from '../../../../bridge/page'
import { type Fields, firstText, hasText, listOf, recordOf, textOf } from '../../../lib/base/json/fields'
import type { TaskCapabilities } from '../../../types'
import { reviewKey, type TaskBoardRow } from './boardState'
import { readable } from './taskLines'

export interface ReviewCapabilityLane {
  id: string
  label: string
  count: number
  safeForAgent: boolean
  humanAcceptOnly: boolean
  actionKey: string | null
  actionLabel: string
  detail: string
}

export interface ReviewStates {
  lanes: ReviewCapabilityLane[]
  /** The review keys of the tasks in each lane. */
  keysByLane: Record<string, Set<string>>
}

export function reviewCapabilityLanes(
  capabilities: TaskCapabilities | null | undefined,
  countOf: (laneId: string) => number,
  selectedByLane: Record<string, Fields | undefined>,
): ReviewCapabilityLane[] {
  return laneIdsOf(capabilities).map(id => {
    const step = recordOf(recordOf(capabilities?.current_step?.lanes)[id])
    const selected = selectedByLane[id] ?? selectedByLane[id.replaceAll('-', '_')] ?? {}
    const actionKey =
      textOf(selected.next_action) || firstText(step, ['selected_next_action', 'step_action']) || null
    const actionLabel = textOf(selected.label) || readable(actionKey ?? id)
    const names = [firstText(selected, ['ref', 'display_id', 'id']), textOf(selected.title)]
    return {
      id,
      label: readable(id),
      count: countOf(id),
      safeForAgent:
        step.safe_for_agent === true ||
        (step.safe_for_agent === 'depends_on_selected_next_action' && actionKey === 'continue_work'),
      humanAcceptOnly: actionKey === 'human_accept_waiting' || step.safe_for_agent === false,
      actionKey,
      actionLabel,
      detail: names.filter(Boolean).join(' · ') || actionLabel,
    }
  })
}

/** Each read starts the tool, so projects take turns. Once `isWanted` is false, the rest are left out. */
export async function readReviewStates(
  bridge: Pick<Bridge, 'readTaskQueue'>,
  projects: readonly TaskBoardRow['project'][],
  isWanted: () => boolean,
): Promise<ReviewStates> {
  // Without an answer, the review is a single list.
  const read = (projectPath: string, reviewState?: string) =>
    bridge.readTaskQueue({ projectPath, reviewState }).catch(() => undefined)
  const keysByLane: ReviewStates['keysByLane'] = {}
  const selectedByLane: Record<string, Fields | undefined> = {}
  let capabilities: TaskCapabilities | null | undefined

  for (const { id: projectId, path } of projects) {
    if (!path || !isWanted()) continue
    capabilities ??= (await read(path))?.capabilities
    await Promise.all(
      laneIdsOf(capabilities).map(async lane => {
        const answer = await read(path, lane)
        selectedByLane[lane] ??= answer?.selected ?? undefined
        keysByLane[lane] ??= new Set()
        for (const task of [answer?.selected, ...listOf(answer?.queue?.items)]) {
          const { id } = recordOf(task)
          if (hasText(id)) keysByLane[lane].add(reviewKey(projectId, id))
        }
      }),
    )
  }
  const countOf = (lane: string) => keysByLane[lane]?.size ?? 0
  return { lanes: reviewCapabilityLanes(capabilities, countOf, selectedByLane), keysByLane }
}

const laneIdsOf = (capabilities: TaskCapabilities | null | undefined): string[] =>
  listOf(capabilities?.filters?.review_state?.accepted).filter(hasText)
