import type { Result } from './result'

/** `hybrid`: a folder on this computer that is a cloud workspace too. */
export type ProjectKind = 'local' | 'cloud' | 'hybrid'

/** One row of the project list. Its id also names the folder of the project's chats. */
export interface Project {
  id: string
  kind: ProjectKind
  /** The folder on this computer; cloud projects have none, or get one with their team. */
  path?: string
  name: string
  addedAt: number
  computerId?: string
  computerType?: 'business' | 'personal' | 'cloud' | (string & {})
  computerStatus?: string
  agentId?: string
  businessId?: string
  workspaceId?: string
  authMode?: string
  endpoint?: string | null
  /** A line under the name. */
  detail?: string
  /** Whose cloud project it is (`accountOwner`). Folders on this computer are everybody's who uses it. */
  owner?: string
  cloudFolder?: ProjectCloudFolder
  cloudBusinessBinding?: CloudBusinessBinding
}

/** The copy of a project folder on a cloud computer. */
export interface ProjectCloudFolder {
  computerId: string
  computerName: string
  remoteDir: string
  syncedAt: number
  /** Both sides were equal after the last sync. */
  match: boolean
  files: number
  /** The account that linked it (`accountOwner`). Earlier versions named none. */
  owner?: string
}

/** Lets a local project publish into a business's cloud workspace. It grants nothing by itself. */
export interface CloudBusinessBinding {
  schema: 'nuvro.cloud_local_business.v1' | (string & {})
  accountId: string
  businessId: string
  workspaceId: string
  name: string
  role: string | null
  authMode: string | null
  linkedAt: string
  verifiedAt: string
}

export interface LocalBusinessList {
  ok: boolean
  accountId?: string
  code?: string
  error?: string
  businesses: {
    businessId: string
    workspaceId: string | null
    name: string
    role: string | null
    authMode: string | null
  }[]
  bindings: {
    projectId: string
    projectName: string
    binding: CloudBusinessBinding
    status: 'authorized' | 'different_account' | 'membership_changed' | 'membership_unknown'
  }[]
  maxBindings: number
}

/** A cloud workspace that can be opened as a project. */
export interface CloudWorkspace {
  id: string
  name: string
  type: 'personal' | 'business'
  status: string
  /** It can take work now. */
  ready: boolean
  agentId?: string
  businessId?: string
  workspaceId?: string
  authMode?: string
  endpoint: string | null
  detail: string
}

/** A cloud computer that can hold a copy of a project folder. */
export interface CloudComputerChoice {
  /** `personal`, or `team:` and the business's id. */
  id: string
  kind: 'personal' | 'team'
  name: string
  /** How many projects have a copy there. */
  folders: number
  /** As last measured. */
  usedBytes: number | null
  totalBytes: number | null
  /** It doesn't exist yet; the first sync creates it. */
  setup: boolean
}

/** Every sync tells `starting` first and one `result` last. */
export type CloudFolderEvent = {
  projectId: string
  /** Started by itself, not by the person. */
  auto?: boolean
} & (
  | {
      kind: 'progress'
      step:
        | 'starting'
        | 'waking'
        | 'awake'
        | 'reading'
        | 'checking'
        | 'sending'
        | 'sent'
        | 'receiving'
        | 'received'
        | 'done'
        | (string & {})
      files?: number
      total?: number
    }
  | { kind: 'result'; result: CloudFolderSyncResult }
)

export interface CloudFolderSyncResult {
  /** Both sides were proved equal. */
  ok: boolean
  error?: string
  match?: boolean
  /** No computer is chosen, or the chosen one is no longer offered. */
  needsComputer?: boolean
  /** Nothing was changed: the person decides first. */
  needsConfirm?: 'storage' | 'deletes' | (string & {})
  deletes?: unknown
  computerName?: string
  remoteDir?: string
  files?: number
  bytes?: number
  sent?: number
  received?: number
  removed?: number
  /** Files that both sides changed, each with the name of the cloud's copy. */
  conflicts?: { file: string; cloudCopy: string }[]
  /** Files that look like secrets and never leave this computer. */
  keptOnThisMac?: string[]
  skipped?: string[]
  /** The first paths that still differ. */
  different?: string[]
  /** Old versions kept on this computer. */
  retained?: { bytes: number; files: number; allocatedBytes: number; budgetBytes: number }
  historyLimitBytes?: number
  space?: { usedBytes: number; totalBytes: number | null; folderBytes: number } | null
  durationMs?: number
  syncedAt?: number
}

/** Whether a folder holds the files that make it a project. */
export interface ProjectNuvroSetupStatus {
  ok: boolean
  status: 'present' | 'missing' | 'invalid_project' | 'exists' | 'canceled' | (string & {})
  projectPath?: string
  nuvroPath?: string
  setupVersion?: string
  error?: string
}

export interface ProjectNuvroSetupResult extends ProjectNuvroSetupStatus {
  installed?: boolean
  /** Why nothing was installed. */
  reason?: string
  createdFiles?: string[]
  mode?: 'cli' | 'skeleton'
}

export type CreateLocalProjectWithNuvroResult = Result<{
  /** `canceled`: the person chose no place. */
  status?: 'canceled' | (string & {})
  project?: Project | null
  setup?: ProjectNuvroSetupResult | null
  projectPath?: string
}>

/** The default project folder. */
export type DovuvuruStatusResult = Result<{
  status: 'missing' | 'present' | 'invalid' | (string & {})
  exists?: boolean
  project?: Project | null
  setup?: ProjectNuvroSetupStatus | null
  projectPath?: string
}>

/** A folder that the person gave the application access to. */
export interface FolderAccessGrant {
  path: string
  name: string
  via: 'drop' | 'pick'
  grantedAt: string
}

export type FolderAccessFullDiskStatus = 'granted' | 'not_granted' | 'unknown'

export interface FolderSuggestion {
  path: string
  name: string
  /** As people read it, with "~" for the home folder. */
  parent: string
  isGit: boolean
  /** It is set up as a project already. */
  hasNuvro: boolean
  mtimeMs: number
}

/** A project lies in a folder that macOS guards: the person can settle the access once. */
export interface PermissionMomentPayload {
  event: 'tarquen:permission-moment'
  folder: 'Desktop' | 'Documents' | 'Downloads' | 'iCloud Drive'
  /** Opens the right pane of System Settings. */
  deepLink: string
}
