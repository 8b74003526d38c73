import type { Git } from '../../base/process/git'
import type { FolderState } from './folderState'
import type { Workspace } from './remote/workspace'

export interface Progress {
  step: 'waking' | 'awake' | 'reading' | 'receiving' | 'received' | 'sending' | 'sent' | 'checking' | 'done'
  /** The number of files in the last received batch. */
  files?: number
  total?: number
  match?: boolean
}

/** Shared by the steps of one sync. */
export interface SyncRun {
  /** A path without links. */
  root: string
  remoteDir: string
  /** The run's own temporary folder on the cloud computer. */
  transferId: string
  historyLimitBytes: number
  state: FolderState
  workspace: Workspace
  git: Git
  tar(args: string[]): Promise<void>
  report(progress: Progress): void
}
