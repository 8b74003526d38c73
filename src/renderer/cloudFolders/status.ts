/** The state of a project's cloud folder, and how a sync's events change it. */
import type { CloudFolderEvent, CloudFolderSyncResult, Project } from '../../types'

export interface CloudFolderStatus
  extends Pick<
    CloudFolderSyncResult,
    | 'computerName'
    | 'remoteDir'
    | 'files'
    | 'bytes'
    | 'retained'
    | 'historyLimitBytes'
    | 'sent'
    | 'received'
    | 'syncedAt'
    | 'needsConfirm'
    | 'error'
  > {
  /** `off`: the project was just unlinked. */
  phase: 'syncing' | 'match' | 'problem' | 'off'
  step?: 'reading' | 'waking' | 'sending' | 'receiving' | 'checking'
  stepDone?: number
  stepTotal?: number
  startedAt?: number
  conflicts?: number
  /** Links, huge files and secrets, which aren't synced. */
  leftOut?: number
  usedBytes?: number
  totalBytes?: number | null
}

export const NO_MATCH = 'The two sides do not match yet.'

/** The project as this person sees it: without another person's link. */
export function withOwnLink(project: Project, accountOwner = project.cloudFolder?.owner): Project {
  const isForeign = (project.cloudFolder?.owner ?? accountOwner) !== accountOwner
  return isForeign ? { ...project, cloudFolder: undefined } : project
}

/** This page's state, added to what the project's row has saved. */
export function mergedCloudFolderStatus(
  { cloudFolder }: Project,
  live?: CloudFolderStatus,
): CloudFolderStatus | undefined {
  if (!cloudFolder || live?.phase === 'off') return live
  const { match, computerName, remoteDir, files, syncedAt } = cloudFolder
  const heard = Object.fromEntries(Object.entries(live ?? {}).filter(([, value]) => value != null))
  return { phase: match ? 'match' : 'problem', computerName, remoteDir, files, syncedAt, ...heard }
}

export function withProgress(
  previous: CloudFolderStatus | undefined,
  { step, files = 0, total }: Pick<CloudFolderEvent & { kind: 'progress' }, 'step' | 'files' | 'total'>,
): CloudFolderStatus {
  const startedAt = (previous?.phase === 'syncing' && previous.startedAt) || Date.now()
  const status: CloudFolderStatus = { ...previous, phase: 'syncing', error: undefined, startedAt }
  if (step === 'sent' || step === 'received') return { ...status, stepDone: (status.stepDone ?? 0) + files }
  const begun = step === 'starting' || step === 'awake' ? 'reading' : STEPS.find(known => known === step)
  return begun ? { ...status, step: begun, stepDone: 0, stepTotal: total } : status
}

const STEPS = ['reading', 'waking', 'sending', 'receiving', 'checking'] as const

export function applyCloudFolderResult(
  previous: CloudFolderStatus | undefined,
  result: CloudFolderSyncResult,
  chosenName?: string,
): CloudFolderStatus {
  const { ok, bytes, retained, historyLimitBytes, sent, received, needsConfirm, space } = result
  return {
    phase: ok ? 'match' : 'problem',
    error: ok ? undefined : result.error || NO_MATCH,
    computerName: result.computerName ?? chosenName ?? previous?.computerName,
    remoteDir: result.remoteDir ?? previous?.remoteDir,
    files: result.files ?? previous?.files,
    syncedAt: result.syncedAt ?? previous?.syncedAt,
    bytes,
    retained,
    historyLimitBytes,
    sent,
    received,
    needsConfirm,
    conflicts: result.conflicts?.length ?? 0,
    leftOut: (result.skipped?.length ?? 0) + (result.keptOnThisMac?.length ?? 0),
    usedBytes: space?.usedBytes,
    totalBytes: space?.totalBytes,
  }
}
