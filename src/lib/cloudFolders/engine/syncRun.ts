import type { Git } from '../../base/process/git'
import type { FolderState } from './folderState'
import type { Workspace } from './remote/workspace'

export interface Progress {
  step: 'waking' | 'awake' | 'reading' | 'receiving' | 'received' | 'sending' | 'sent' | 'checking' | 'done'
  /** In the batch that has just arrived. */
  files?: number
  total?: number
  match?: boolean
}

/** What the steps of one sync work with. */
export interface SyncRun {
  /** A real path. */
  root: string
  remoteDir: string
  /** Names the run's working folder on the cloud computer, which no other run shares. */
  transferId: string
  historyLimitBytes: number
  state: FolderState
  workspace: Workspace
  git: Git
  tar(args: string[]): Promise<void>
  report(progress: Progress): void
}
