/** Who holds the work: for one run by its task and the team's feed, for several by the strongest claim. */

import type { TaskProjection, TaskProjectionTask, TaskProjectionTuskelEvent } from '../../../../types'
import { finiteNumber, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { firstBy } from '../../../base/lists'
import { pluralize } from '../../../base/text/pluralize'
import { coordinationRank } from '../shared/ranks'
import {
  cleanMemberOwner,
  clipPacketLine,
  humanizeSlug,
  joinParts,
  normalizeTaskStatus,
} from '../shared/text'
import { recordsIn } from '../tasks/taskFacts'
import type { TeamHubCoordination, TeamHubRun, TeamHubRunInput } from '../types'

export function latestTuskelEventByTask(
  projection: TaskProjection | null,
): Map<string, TaskProjectionTuskelEvent> {
  const latest = new Map<string, TaskProjectionTuskelEvent>()
  const timeOf = (event: TaskProjectionTuskelEvent) => finiteNumber(event.created_at) ?? 0
  for (const event of recordsIn(projection?.tuskel?.feed)) {
    const key = trimmedTextOf(event.task_id || recordOf(event.metadata?.tuskel).task_key)
    const kept = latest.get(key)
    if (key && (!kept || timeOf(event) > timeOf(kept))) latest.set(key, event)
  }
  return latest
}

export function resolveCoordination(
  run: TeamHubRunInput,
  task?: TaskProjectionTask,
  event?: TaskProjectionTuskelEvent,
): TeamHubCoordination {
  const name = humanizeCoordinationValue
  const claimedBy = trimmedTextOf(task?.claimed_by)
  if (claimedBy) {
    return {
      state: 'claimed',
      line: `Claimed by ${name(claimedBy)}`,
      detail: 'Task projection has an active claim.',
    }
  }

  const eventActor = trimmedTextOf(event?.actor)
  const eventKind = eventActor && normalizeTaskStatus(event?.kind)
  if (eventKind === 'claim') {
    const detail = tuskelEventDetail(event, 'Live Tuskel claim event.')
    return { state: 'claimed', line: `Claimed by ${name(eventActor)} via Tuskel`, detail }
  }

  const metadata = task?.metadata ?? {}
  const assignedTo = trimmedTextOf(metadata.assigned_to)
  const via = trimmedTextOf(metadata.delegate_via)
  const delegates = [
    metadata.tuskel_member,
    metadata.tuskel_assignee,
    metadata.delegated_to,
    metadata.delegate_to,
  ]
  const delegate = delegates.map(trimmedTextOf).find(Boolean) || (via && assignedTo)
  if (delegate) {
    return {
      state: 'delegated',
      line: joinParts([`Delegated to ${name(delegate)}`, via && `via ${name(via)}`], ' '),
      detail: joinParts(
        ['Task projection has a delegation handoff.', channelNote(metadata.tuskel_channel)],
        ' ',
      ),
    }
  }

  if (eventKind === 'result') {
    const detail = tuskelEventDetail(event, 'Live Tuskel report event.')
    return { state: 'owned', line: `Reported by ${name(eventActor)} via Tuskel`, detail }
  }
  if (assignedTo) {
    const detail = 'Task projection has an assignee but no active claim yet.'
    return { state: 'assigned', line: `Assigned to ${name(assignedTo)}`, detail }
  }
  const owner = trimmedTextOf(task?.owner) || trimmedTextOf(run.context?.teamMember)
  return owner
    ? {
        state: 'owned',
        line: `Owned by ${name(owner)}`,
        detail: 'Task projection has durable owner context.',
      }
    : unassigned('Task projection has no owner, assignee, delegation, or claim.')
}

export function coordinationForRuns(runs: readonly TeamHubRun[]): TeamHubCoordination {
  const lead = firstBy(runs, run => coordinationRank(run.coordination.state))?.coordination
  if (!lead) return unassigned('No runs are attached to this member.')
  const otherLines = runs.map(run => run.coordination.line).filter(line => line !== lead.line)
  if (!otherLines.length) return lead
  return {
    ...lead,
    detail: `${lead.detail} ${pluralize(new Set(otherLines).size, 'other coordination state')} attached.`,
  }
}

const unassigned = (detail: string): TeamHubCoordination => ({
  state: 'unassigned',
  line: 'No owner set',
  detail,
})

/** A slug becomes a name; names stay as they are. */
function humanizeCoordinationValue(value: string): string {
  const name = cleanMemberOwner(value)
  return /^[\w-]+$/.test(name) ? humanizeSlug(name) : name
}

const tuskelEventDetail = (event: TaskProjectionTuskelEvent | undefined, sentence: string) =>
  joinParts([sentence, channelNote(event?.channel), clipPacketLine(event?.content, 120)], ' ')

const channelNote = (channel: unknown) => trimmedTextOf(channel) && `Channel: ${trimmedTextOf(channel)}.`
