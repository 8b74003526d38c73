/** Judges the newest record of a person's verification of the backend on their own machine. */
import { listOf } from '../../../base/json/fields'
import { present } from '../../packet/wording'
import { latestJsonReceipt, receiptPrefix } from '../../receipts/discovery'
import { text, verdict } from '../../receipts/summaryFields'
import { receiptSchema } from '../frame/receiptFiles'

export type ManualVerification = Awaited<ReturnType<typeof summarizeManualLocalVerification>>

const KIND = 'manual-local-verification'
const NAME = 'manual local verification'

/** Without a known head of the backend, no verification is current. */
export async function summarizeManualLocalVerification(root: string, backendSha: string | null) {
  const receipt = await latestJsonReceipt(root, receiptPrefix(KIND))
  if (!receipt)
    return {
      receiptPath: null,
      status: `missing-${KIND}`,
      complete: false,
      backendRef: null,
      current: false,
      blockers: [`${NAME} receipt is missing`],
    }

  const backendRef = text(receipt.backendRef)
  const worktreeClean = verdict(receipt.worktreeClean)
  const isDirty = worktreeClean === false
  const dirtyFiles = listOf(receipt.dirtyFiles).filter(Boolean)
  const blockers = present(
    receipt.schema !== receiptSchema(KIND) && `${NAME} schema must be ${receiptSchema(KIND)}`,
    receipt.status !== 'passed' && `${NAME} receipt must have status passed`,
    (!backendRef || backendRef !== backendSha) &&
      `${NAME} backendRef ${backendRef ?? 'unknown'} must match current backend head ${backendSha ?? 'unknown'}`,
    worktreeClean === null && `${NAME} must declare worktreeClean true or false`,
    isDirty && dirtyFiles.length === 0 && `dirty worktree ${NAME} must list dirty files`,
    worktreeClean && dirtyFiles.length > 0 && `clean worktree ${NAME} must not list dirty files`,
    ...['externalActionsAllowed', 'mutatesFeedback', 'sendsCustomerMessage'].map(
      flag => receipt[flag] !== false && `${NAME} must preserve ${flag}=false`,
    ),
  )
  const [proofScope = null] = present(
    receipt.proofScope,
    worktreeClean && 'clean-worktree-local',
    isDirty && 'focused-path-local',
  )
  const warnings = present(
    ...listOf(receipt.warnings),
    isDirty && `${NAME} ran in a dirty worktree; treat as focused-path local proof, not pristine repo proof`,
  )
  const complete = blockers.length === 0
  return {
    receiptPath: text(receipt.receiptPath),
    status: complete ? 'passed' : 'stale-or-blocked',
    complete,
    current: complete,
    backendRef,
    worktreePath: text(receipt.worktreePath),
    worktreeClean,
    dirtyFiles,
    proofScope,
    checks: receipt.checks ?? null,
    warnings: [...new Set(warnings)],
    blockers,
  }
}
