import type { TaskProjection } from '../../../../types'
import { taskDisplayRef } from '../../../tasks/taskDisplay'
import { recordsIn } from '../../model/tasks/taskFacts'
import type { TeamHubRun } from '../../model/types'
import type { CommanderSupervisor } from './record'

const DETAILS: Record<string, string> = {
  next: 'Proof returned; decision next',
  ask: 'Needs input; decision ask',
  stop: 'Stopped; decision stop',
}
const STAGES = {
  passed: { loopStage: 'done', validation: 'passed' },
  needs: { loopStage: 'review', validation: 'failed' },
  running: { loopStage: 'validate', validation: 'pending' },
} as const

/** The child that the Commander watches, as a row among the team's other runs. */
export function buildCommanderSupervisorQueueRun(
  projectId: string | null | undefined,
  supervisor: CommanderSupervisor | null | undefined,
  projection?: Pick<TaskProjection, 'tasks'> | null,
): TeamHubRun | null {
  const child = supervisor?.activeChild
  if (!projectId || !supervisor || !child?.taskRef) return null
  const { taskRef } = child
  const { nextDecision: decision, latestIntent } = supervisor
  const task = recordsIn(projection?.tasks).find(task => taskDisplayRef(task) === taskRef)
  // "next" may also mean to leave failed work behind.
  const isLeft = decision === 'next' && /\bstopped\b/i.test(child.state)
  const detail =
    (isLeft ? 'Stopped; decision next' : DETAILS[decision]) ??
    (/\bmissing\b/i.test(child.state) ? 'Proof missing; decision wait' : 'Watching proof; decision wait')
  const isHeld =
    decision === 'ask' || decision === 'stop' || /\b(?:missing|blocked|stopped)\b/i.test(child.state)
  const state = decision === 'next' && !isLeft ? 'passed' : isHeld ? 'needs' : 'running'
  const needs = state === 'needs'
  const { loopStage, validation } = STAGES[state]
  const proof = child.proof || detail
  return {
    id: task ? `task:${task.id}` : `commander-supervisor:${projectId}:${taskRef}`,
    title: task?.title || child.work || `Commander update ${taskRef}`,
    projectId,
    actorId: `commander-supervisor:${projectId}`,
    actorLabel: 'Commander',
    state,
    backendLabel: child.backend || 'Codex',
    detail,
    lastMovedAt: child.updatedAt || supervisor.updatedAt,
    goalHandle: 'task',
    executionHandle: '/loop',
    loopStage,
    goalLine: latestIntent
      ? `Working toward: ${latestIntent}`
      : 'Working toward the Commander supervisor boundary.',
    sourceLabel: 'Commander supervisor',
    scheduleLine: 'Cadence: supervised',
    retryCount: null,
    retryLimit: null,
    validation: { state: validation, label: detail, detail: proof, reward: null, score: null },
    coordination: {
      state: 'owned',
      line: 'Owned by Commander',
      detail: 'Supervisor ledger owns the child/proof/next decision boundary.',
    },
    attention: needs ? 'needs_judgment' : 'quiet',
    humanLine: needs ? 'Review the proof boundary before replacing the goal.' : 'No human action needed yet.',
    quickLine: detail,
    filmRoom: {
      status: validation,
      artifactKind: 'receipt',
      artifactExcerpt: proof,
      artifactRef: taskRef,
      replayLines: [detail, proof],
      transcriptLine: `Commander callback: ${detail}`,
      receiptLine: `Task: ${taskRef}`,
      validatorLine: `Decision: ${decision || 'wait'}`,
      tasteLine: 'Readable supervisor callback',
      testsLine: 'Team Hub Commander smoke',
      riskLine: needs ? 'Risk: proof boundary needs review' : 'Risk: low',
      nextMove: detail,
    },
  }
}
