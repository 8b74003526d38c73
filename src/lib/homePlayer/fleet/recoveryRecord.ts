/** The saved state of one identity, so that work with a lost answer can be settled instead of repeated. */
import { randomBytes } from 'node:crypto'
import { type Fields, hasText, textOf } from '../../base/json/fields'
import { isUuid } from '../../base/text/identifiers'
import { FleetFailure } from './views'

const LONGEST_TITLE = 200
export const LONGEST_DESCRIPTION = 16_000

// biome-ignore format: one list
const PHASES = ['pending_claim', 'running', 'pending_result', 'pending_completion', 'pending_release', 'review', 'blocked', 'released'] as const

export interface Scope {
  accountId: string
  businessId: string
  workspaceId: string
}

/** Lease, result and completion use the backend's own names. */
export interface Lease extends Fields {
  lease_id: string
  state: string
  expires_at: string
  deadline_at: string
}

export interface DraftResult {
  summary: string
  artifacts: { path: string; sha256: string; bytes: number }[]
  evidence: Fields & { transcript_sha256: string }
  blocked_reason?: string
}

export interface Completion {
  lease_id: string
  idempotency_key: string
  outcome: 'done' | 'blocked'
  result_hash: string
  result: DraftResult
}

/** Everything needed to deliver a draft again without writing it again. */
export interface Delivery {
  artifactPath: string
  transcriptPath: string
  content: string
  transcript: string
  result: DraftResult
  completion: Completion
}

export interface SavedRun extends Partial<Delivery> {
  taskId: string
  title: string
  token: string
  runId: string
  phase: (typeof PHASES)[number]
  lease?: Lease
}

export interface RecoveryRecord {
  version: 1
  device: { id: string; key: string } | null
  /** A registration was sent, and its answer is unknown. */
  registrationPending?: boolean
  pendingDeviceKey?: string
  pendingCreation?: { taskId: string; title: string; description: string }
  /** The scope in which the saved run was claimed. */
  scope?: Scope
  current: SavedRun | null
  /** Released runs that had completed as blocked. */
  history?: object[]
}

const EMPTY_RECORD: RecoveryRecord = { version: 1, device: null, current: null }

export const newLeaseToken = (): string => randomBytes(32).toString('base64url')

export const newDeviceKey = (): string => `lfd_${newLeaseToken()}`

export const isSoundDraft = ({ title, description }: { title: unknown; description: unknown }): boolean =>
  hasText(title) &&
  title.length <= LONGEST_TITLE &&
  hasText(description) &&
  description.length <= LONGEST_DESCRIPTION

export function checkedRecord(stored: unknown, own: Scope): RecoveryRecord {
  const record = (stored ?? EMPTY_RECORD) as RecoveryRecord
  const { version, pendingCreation: creation, pendingDeviceKey, scope, device, current: run } = record
  const isSound =
    version === 1 &&
    (!creation || (isUuid(creation.taskId) && isSoundDraft(creation))) &&
    (pendingDeviceKey === undefined || isDeviceKey(pendingDeviceKey)) &&
    (!scope || Object.entries(own).every(([name, id]) => scope[name as keyof Scope] === id)) &&
    (!device || (isUuid(device.id) && isDeviceKey(device.key))) &&
    (!run ||
      (device && isUuid(run.taskId) && isUuid(run.runId) && isToken(run.token) && PHASES.includes(run.phase)))
  if (!isSound) throw new FleetFailure('recovery_invalid')
  return record
}

const isDeviceKey = (value: unknown) => /^lfd_[\w-]{43,}$/.test(textOf(value))

const isToken = (value: unknown) => /^[\w-]{43,128}$/.test(textOf(value))
