/** The file in which a tick tells its steps, read as the events that a tick of this window would have pushed. */
import { finiteNumber, hasText, listOf, recordOf, textOf, trimmedTextOf } from '../../../lib/base/json/fields'
import type { MemberOperateEvent, MemberOperateProgress } from '../../../types'

const STATUSES = ['running', 'completed', 'failed', 'stopped', 'waiting'] as const
const KINDS = ['phase', 'tool', 'text', 'waiting']
const MOST_EVENTS = 40

export type MemberActivitySnapshot = NonNullable<ReturnType<typeof parseMemberActivitySnapshot>>
type Step = MemberActivitySnapshot['events'][number]

export function parseMemberActivitySnapshot(value: unknown) {
  const fields = recordOf(value)
  const runId = trimmedTextOf(fields.runId)
  if (fields.schema !== 'nuvro.member_activity.v1' || !runId) return undefined
  return {
    runId,
    member: trimmedTextOf(fields.member),
    engine: trimmedTextOf(fields.engine),
    model: trimmedTextOf(fields.model),
    worktreePath: trimmedTextOf(fields.worktreePath),
    receiptPath: trimmedTextOf(fields.receiptPath),
    startedAt: textOf(fields.startedAt),
    updatedAt: textOf(fields.updatedAt),
    finishedAt: textOf(fields.finishedAt) || undefined,
    status: STATUSES.find(known => known === fields.status) ?? 'running',
    outcome: outcomeOf(fields.outcome),
    droppedCount: Math.max(0, Math.floor(finiteNumber(fields.droppedCount) ?? 0)),
    events: listOf(fields.events)
      .flatMap(stepOf)
      .sort((one, other) => one.id - other.id)
      .filter((step, index, all) => step.id !== all[index - 1]?.id)
      .slice(-MOST_EVENTS),
  }
}

function outcomeOf(value: unknown): MemberOperateEvent['outcome'] {
  const { status, statusLabel, text } = recordOf(value)
  return hasText(text) ? { status: textOf(status), statusLabel: textOf(statusLabel), text } : undefined
}

export function memberLoopProgressEvent(
  step: Step,
  { worktreePath }: Pick<MemberActivitySnapshot, 'worktreePath'>,
  projectPath: string,
  slug: string,
) {
  const progress = progressOf(step, [worktreePath, projectPath])
  return progress.text ? ({ type: 'progress', slug, progress } as const) : undefined
}

function progressOf({ kind, text, path }: Step, roots: readonly string[]): MemberOperateProgress {
  if (kind === 'tool') {
    const root = roots.find(folder => folder && path.startsWith(`${folder}/`))
    const file = root ? path.slice(root.length + 1) : path
    return { kind, text: text.includes(file) ? text : `${text} ${file}`.trim() }
  }
  return { kind: kind === 'text' ? 'thinking' : kind, text }
}

function stepOf(value: unknown) {
  const fields = recordOf(value)
  const id = finiteNumber(fields.id)
  const kind = textOf(fields.kind)
  if (id === null || !KINDS.includes(kind)) return []
  const text = trimmedTextOf(fields.text).slice(0, 600)
  return [{ id, kind, text, at: textOf(fields.at), path: trimmedTextOf(fields.path) }]
}
