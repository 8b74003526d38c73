/** A run is a single message in its chat, which is updated in place. */
import { hasEnded, type Stage } from '../../lib/pains/fixRuns/stages'
import { preferredNativeProblemMessage } from '../../lib/threads/mergeMessages'
import type { Message, NativeProblemRun } from '../../types'
import { labelled, paragraphs } from '../chat/prompts/promptText'

const STAGE_LINES: Record<Stage, { fix: string; app: string }> = {
  queued: { fix: 'Fix queued', app: 'App build queued' },
  building: { fix: 'Building the fix', app: 'Building your app' },
  reviewing: { fix: 'Reviewing the fix', app: 'Reviewing your app' },
  verifying: { fix: 'Verifying the fix', app: 'Testing your app' },
  landing: { fix: 'Merging the verified fix', app: 'Adding your app' },
  merged: { fix: 'Fix merged', app: 'App ready' },
  blocked: { fix: 'Fix blocked', app: 'App build blocked' },
  stopped: { fix: 'Fix stopped', app: 'App build stopped' },
}

export const appStageLine = ({ stage }: NativeProblemRun, isResolved = false): string =>
  stage === 'merged' && !isResolved ? 'App unavailable' : STAGE_LINES[stage].app

export function problemRunText(run: NativeProblemRun): string {
  const { kind, stage, message, buildEngine, reviewEngine, commit } = run
  if (kind === 'app') return stage === 'merged' ? 'Checking app availability' : appStageLine(run)
  return paragraphs(
    STAGE_LINES[stage].fix,
    message?.trim(),
    [labelled('Build: ', buildEngine), labelled('Review: ', reviewEngine)].filter(Boolean).join('. '),
    stage === 'merged' && commit && `Commit: ${commit}.`,
    !hasEnded(run) && 'You can keep chatting. Type /stop fix to stop this run.',
  )
}

export const runMessageIn = (messages: readonly Message[], runId: string): Message | undefined =>
  messages.find(({ id, meta }) => id === messageIdOf(runId) || meta?.nativeProblemRun?.runId === runId)

/** Returns the same list if it has a newer state already. */
export function upsertProblemRunMessage(messages: Message[], run: NativeProblemRun): Message[] {
  const old = runMessageIn(messages, run.runId)
  const message: Message = {
    ...old,
    id: old?.id ?? messageIdOf(run.runId),
    role: 'assistant',
    origin: 'task',
    createdAt: old?.createdAt ?? (Date.parse(run.updatedAt ?? '') || Date.now()),
    pending: false,
    text: problemRunText(run),
    meta: { ...old?.meta, kind: 'problem_loop', nativeProblemRun: run, final: hasEnded(run) },
  }
  if (!old) return [...messages, message]
  if (preferredNativeProblemMessage(old, message) === old) return messages
  return messages.map(known => (known === old ? message : known))
}

const messageIdOf = (runId: string) => `m_problem_loop_${runId}`
