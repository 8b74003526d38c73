/** What the Commander says in its chat while a child worker runs, and when that reports back. */
import { collapseSpaces } from '../../../lib/base/text/plainText'
import { isOrderAfterAll } from '../../../lib/teamHub/commander/context/inlinePrompt'
import type { CommanderSupervisorBoundary } from '../../../lib/teamHub/commander/supervisor/boundary'
import {
  buildCommanderChildStateCard,
  buildCommanderSupervisorCallbackCard,
  commanderSupervisorSpokenUpdate,
  supervisorQuestion,
} from '../../../lib/teamHub/commander/supervisor/cards'
import {
  type Handover,
  handoverDetails,
  reportDetails,
  withDetails,
} from '../../../lib/teamHub/commander/supervisor/details'
import { RUNNING_CHILD } from '../../../lib/teamHub/commander/supervisor/record'
import { withoutRawIds } from '../../../lib/teamHub/commander/text'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { Backend, RoomMessageMeta } from '../../../types'
import type { TeamPanel } from '../state/teamPanel'

const STILL_WORKING_MS = 30_000
const SPOKEN_LENGTH = 520

export interface ChildWorkerRun {
  origin?: string
  projectId: string
  taskRef: string
  handover: Handover
  onStart?(start: { backend: Backend }): void
  onResult?(text: string): void
  /** Called when the words were no answer, but an order. */
  onOrder?(): Promise<void>
}

export interface WorkerCallbacksNeeds {
  panel: Pick<TeamPanel, 'setCommandNotice' | 'reloadTaskProjection'>
  post(text: string, meta?: RoomMessageMeta): void
  judge(answer: string): CommanderSupervisorBoundary
  recordReport(boundary: CommanderSupervisorBoundary, answer: string): unknown
  followUp(boundary: CommanderSupervisorBoundary, answer: string): unknown
}

export const reportMeta = ({ decision, reason }: CommanderSupervisorBoundary): RoomMessageMeta => ({
  kind: 'supervisor_update',
  supervisorDecision: decision,
  supervisorReason: reason,
})

export function createWorkerCallbacks(
  { origin, projectId, taskRef, handover, onStart, onResult, onOrder }: ChildWorkerRun,
  { panel, post, judge, recordReport, followUp }: WorkerCallbacksNeeds,
) {
  let stillWorking: ReturnType<typeof setTimeout> | undefined

  function onCommanderWorkerStart(start: { backend: Backend }): void {
    onStart?.(start)
    if (origin !== 'team' && origin !== 'voice') return
    post(withDetails(buildCommanderChildStateCard(RUNNING_CHILD), handoverDetails(taskRef, handover)))
    if (origin === 'team') panel.setCommandNotice(`${taskRef} is running now.`)
    const late = buildCommanderChildStateCard({
      intro: 'Still on it. Status lives here, so asking again should not create another task.',
      action: 'watching child worker',
      state: 'proof pending',
      next: 'report proof here when the worker returns',
    })
    clearTimeout(stillWorking)
    stillWorking = setTimeout(() => post(late), STILL_WORKING_MS)
  }

  async function onCommanderWorkerResult(answer: string): Promise<void> {
    clearTimeout(stillWorking)
    if (onOrder && isOrderAfterAll(answer)) return onOrder()
    // Even if the report fails, the caller gets the answer.
    const result = await report(answer).catch(() => answer.slice(0, SPOKEN_LENGTH))
    try {
      onResult?.(result)
    } catch {
      // A failing caller doesn't matter: the report is in the chat.
    }
  }

  async function report(answer: string): Promise<string> {
    const boundary = judge(answer)
    // The question itself is shown, or nobody could answer it.
    const question = boundary.decision === 'ask' ? withoutRawIds(supervisorQuestion(answer)) : ''
    const card = buildCommanderSupervisorCallbackCard({ answer, boundary })
    post(
      withDetails(joinParts([question, card], '\n\n'), reportDetails(taskRef, answer, boundary)),
      reportMeta(boundary),
    )
    await recordReport(boundary, answer)
    await panel.reloadTaskProjection(projectId)
    await followUp(boundary, answer)
    if (origin === 'team') panel.setCommandNotice(`${taskRef} reported back.`)
    if (origin !== 'voice') return answer
    const update = commanderSupervisorSpokenUpdate(taskRef, answer, boundary)
    return joinParts([collapseSpaces(question), update], ' ').slice(0, SPOKEN_LENGTH)
  }

  return { onCommanderWorkerStart, onCommanderWorkerResult }
}
