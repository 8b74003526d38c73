/** What the Commander says in its chat while a child worker runs, and when that reports back. */
import type { Backend, Message } from '../../../types'
import { engineDisplayLabel } from '../../engines/engineNames'
import type { TeamPanel } from './teamPanel'

const STILL_WORKING_MS = 30_000
const SPOKEN_LENGTH = 520

export interface ChildWorkerRun {
  origin?: string
  projectId: string
  taskId: string
  taskRef: string
  taskTitle: string
  targetBackend: Backend
  onStart?(start: { backend: Backend }): void
  onResult?(text: string): void
}

type Task = Pick<ChildWorkerRun, 'taskRef' | 'taskTitle'> & { backend: Backend }
type Meta = NonNullable<Message['meta']>

/** The Loop Supervisor's wording, and the Commander's chat and record. */
export interface WorkerCallbacksNeeds<Boundary> {
  panel: Pick<TeamPanel, 'setCommandNotice' | 'reloadTaskProjection'>
  supervisor: {
    evaluateCommanderSupervisorBoundary(report: { body: string }): Boundary
    commanderSupervisorUpdateHeading(taskRef: string, boundary: Boundary): string
    commanderSupervisorSpokenUpdate(
      taskRef: string,
      answer: string,
      boundary: Boundary,
    ): string | Promise<string>
    buildCommanderChildStateCard(
      card: Task & Record<'intro' | 'action' | 'state' | 'next' | 'proof', string>,
    ): string
    buildCommanderSupervisorCallbackCard(
      card: Task & { answer: string; boundary: Boundary; heading: string },
    ): string | Promise<string>
  }
  post(text: string, meta?: Meta): void
  recordReport(report: { taskId: string; engine: string; answer: string; meta: Meta }): unknown
  followUp(boundary: Boundary, answer: string): unknown
}

export function createWorkerCallbacks<
  Boundary extends { decision: Meta['supervisorDecision']; reason: string },
>(
  { origin, projectId, taskId, taskRef, taskTitle, targetBackend, onStart, onResult }: ChildWorkerRun,
  { panel, supervisor, post, recordReport, followUp }: WorkerCallbacksNeeds<Boundary>,
) {
  const task = { taskRef, taskTitle, backend: targetBackend }
  let stillWorking: ReturnType<typeof setTimeout> | undefined

  function onCommanderWorkerStart(start: { backend: Backend }): void {
    onStart?.(start)
    if (origin !== 'team' && origin !== 'voice') return
    post(
      supervisor.buildCommanderChildStateCard({
        ...task,
        backend: start.backend,
        intro: 'The worker is running. You can keep talking here while I watch proof.',
        action: 'running child worker',
        state: 'proof pending',
        next: 'watching worker and reporting here',
        proof: 'pending',
      }),
    )
    if (origin === 'team') panel.setCommandNotice(`${taskRef} is running now.`)
    const late = supervisor.buildCommanderChildStateCard({
      ...task,
      intro: 'Still on it. Status lives here, so asking again should not create another task.',
      action: 'watching child worker',
      state: 'proof pending',
      next: 'report proof here when the worker returns',
      proof: 'none yet',
    })
    clearTimeout(stillWorking)
    stillWorking = setTimeout(() => post(late), STILL_WORKING_MS)
  }

  async function onCommanderWorkerResult(answer: string): Promise<void> {
    clearTimeout(stillWorking)
    // The caller gets the worker's answer even when telling of it fails.
    const result = await report(answer).catch(() => answer.slice(0, SPOKEN_LENGTH))
    try {
      onResult?.(result)
    } catch {
      // The report stands in the chat, whatever the caller makes of it.
    }
  }

  async function report(answer: string): Promise<string> {
    const boundary = supervisor.evaluateCommanderSupervisorBoundary({ body: answer })
    const heading = supervisor.commanderSupervisorUpdateHeading(taskRef, boundary)
    const meta = {
      kind: 'supervisor_update',
      taskId,
      taskRef,
      supervisorDecision: boundary.decision,
      supervisorReason: boundary.reason,
    }
    post(await supervisor.buildCommanderSupervisorCallbackCard({ ...task, answer, boundary, heading }), meta)
    await recordReport({ taskId, engine: engineDisplayLabel(targetBackend), answer, meta })
    await panel.reloadTaskProjection(projectId)
    await followUp(boundary, answer)
    if (origin === 'team') panel.setCommandNotice(`${taskRef} reported back.`)
    if (origin !== 'voice') return answer
    return (await supervisor.commanderSupervisorSpokenUpdate(taskRef, answer, boundary)).slice(
      0,
      SPOKEN_LENGTH,
    )
  }

  return { onCommanderWorkerStart, onCommanderWorkerResult }
}
