/**
 * The last steps of a member's tick in a small file, so that a window can show a tick which it didn't start. It holds no
 * reasoning. For a script's own process: writing blocks, and never fails the tick.
 */
import { randomUUID } from 'node:crypto'
import { dirname } from 'node:path'
import type { MemberOperateEvent, MemberOperateProgress } from '../../../types'
import { codeOf } from '../../base/errors'
import { type Fields, firstText, recordOf, textOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'
import { memberRunFinalOutcome } from '../../members/runChat/outcome'
import { mkdirSync, writeFileAtomicSync } from '../../projects/ownFiles'
import { memberLoopFilePath } from '../loopFiles'

const PUBLIC_KINDS = ['phase', 'tool', 'text', 'waiting']
const WAITING_STATUSES = ['waiting', 'needs_user', 'skipped', 'deferred']
const MOST_EVENTS = 40
const LONGEST_TEXT = 600
const LONGEST_PATH = 1000
const LONGEST_STREAM = 2000
const WRITE_DELAY_MS = 150

export interface ActivityEvent {
  /** Rises with every change, also when a row is revised. */
  id: number
  at: string
  kind: string
  text: string
  path?: string
}

export interface ActivitySnapshot {
  schema: 'nuvro.member_activity.v1'
  member: string
  runId: string
  startedAt: string
  updatedAt: string
  finishedAt: string | null
  status: 'running' | 'completed' | 'failed' | 'stopped' | 'waiting'
  /** Once it has finished: what its card says. */
  outcome?: MemberOperateEvent['outcome']
  engine: string | null
  model: string | null
  worktreePath: string | null
  receiptPath: string
  droppedCount: number
  events: ActivityEvent[]
  lastWriteError?: string
}

export interface ActivityStart {
  root: string
  member: string
  engine?: string | null
  model?: string | null
  receiptPath: string
  runId?: string
}

export type MemberActivity = ReturnType<typeof createMemberActivity>

export function createMemberActivity({ root, member, engine, model, receiptPath, runId }: ActivityStart) {
  const file = memberLoopFilePath(root, member, 'activity')
  const snapshot: ActivitySnapshot = {
    schema: 'nuvro.member_activity.v1',
    member,
    runId: runId || randomUUID(),
    startedAt: now(),
    updatedAt: now(),
    finishedAt: null,
    status: 'running',
    engine: engine || null,
    model: model || null,
    worktreePath: null,
    receiptPath,
    droppedCount: 0,
    events: [],
  }
  let lastId = 0
  /** The end of the answer that is arriving in pieces. */
  let streamed = ''
  let pendingWrite: NodeJS.Timeout | undefined

  function progress({ kind, text: whole, append, path }: MemberOperateProgress): void {
    const { events } = snapshot
    const last = events.at(-1)
    const text = shortened(whole || append)
    // A piece of white space alone still parts two words.
    if (!PUBLIC_KINDS.includes(kind) || !(text || (append && streamed))) return
    const row = { kind, text, ...(path && { path: path.slice(0, LONGEST_PATH) }) }
    if (append && last?.kind === 'text') {
      streamed = (streamed + append).slice(-LONGEST_STREAM)
      Object.assign(last, { id: ++lastId, at: now(), text: shortened(streamed) })
    } else if (last?.text !== text || last.kind !== kind || last.path !== row.path) {
      streamed = append ?? ''
      if (events.push({ id: ++lastId, at: now(), ...row }) > MOST_EVENTS) {
        events.shift()
        snapshot.droppedCount++
      }
    }
    update({})
  }

  function update(fields: Partial<ActivitySnapshot>): void {
    Object.assign(snapshot, fields, { updatedAt: now() })
    pendingWrite ??= setTimeout(flush, WRITE_DELAY_MS).unref()
  }

  /** Takes the payload of the tick's receipt. */
  function finish(receipt: object): void {
    const payload = recordOf(receipt)
    const status = finalStatus(payload)
    const text = textOf(recordOf(payload.agent).output).slice(-1200) || firstText(payload, ['ask', 'reason'])
    progress({ kind: status === 'waiting' ? 'waiting' : 'text', text })
    snapshot.status = status
    snapshot.outcome = memberRunFinalOutcome({ receipt, durationMs: 0 })
    snapshot.finishedAt = snapshot.updatedAt = textOf(payload.finished_at) || now()
    snapshot.receiptPath = textOf(payload.receipt_path) || receiptPath
    flush()
  }

  function flush(): void {
    clearTimeout(pendingWrite)
    pendingWrite = undefined
    try {
      mkdirSync(dirname(file), { recursive: true })
      writeFileAtomicSync(file, `${JSON.stringify(snapshot)}\n`)
    } catch (error) {
      snapshot.lastWriteError = codeOf(error) || 'write_failed'
    }
  }

  flush()
  return { file, progress, update, finish, flush }
}

function finalStatus({ status, ok }: Fields): ActivitySnapshot['status'] {
  if (status === 'stopped') return 'stopped'
  if (status === 'failed' || ok === false) return 'failed'
  return WAITING_STATUSES.includes(textOf(status)) ? 'waiting' : 'completed'
}

const shortened = (text: string | undefined) => lineStart(text, LONGEST_TEXT)

const now = () => new Date().toISOString()
