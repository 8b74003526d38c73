/** The contact desk: whom to write to, as the backend keeps it for a person or for a workspace. */

export interface CrmDeskPerson {
  id: string
  email: string
  name: string
  role: string
  company: string
  /** People of one group share a send window. */
  group: string
  job: string
  /** The reason to write now. */
  trigger: string
  triggerDate: string | null
  triggerUrl: string | null
  emailSourceUrl: string | null
  why: string[]
  doubts: string
  status: string
  /** When the first email went out. */
  sentAt: string | null
  /** The group is inside its send window. */
  awake: boolean
  subject: string | null
  threadId: string | null
  followup?: number
  dueOn?: string
  daysLate?: number
  replySnippet?: string
  replyAt?: string | null
  draft?: CrmDraft & { unfilled: string[] }
  sentByName?: string | null
  /** False where the conversation is somebody else's. */
  canFollowUp?: boolean
}

export interface CrmDraft {
  subject: string
  body: string
}

export interface CrmDeskWorkspaceInfo {
  /** Null for the person's own list. */
  businessId: string | null
  name: string
  installed: boolean
  role: string
}

export interface CrmFailure {
  ok: false
  error: string
  /** The HTTP status; 0 when no answer came. */
  status?: number
}

export interface CrmDeskDay {
  ok: true
  generatedAt: string
  window: {
    awakeGroups: { group: string; localTime: string; unsent: number }[]
    next: { group: string; opensAt: string } | null
  }
  replies: CrmDeskPerson[]
  sendNow: CrmDeskPerson[]
  due: CrmDeskPerson[]
  fresh: CrmDeskPerson[]
  silent: CrmDeskPerson[]
  /** Written to, and no follow-up is due yet. Older backends leave it out. */
  waiting?: CrmDeskPerson[]
  counts: Record<'replies' | 'sendNow' | 'due' | 'fresh' | 'sent', number>
  workspace: CrmDeskWorkspaceInfo
  /** Of the person, not of the workspace. Null when it isn't known. */
  gmailConnected: boolean | null
}

export type CrmDeskToday = CrmDeskDay | Required<CrmFailure>

export interface CrmDeskSendRequest {
  leadId: string
  body: string
  subject?: string
  kind: 'first' | 'followup'
}

export type CrmDeskSendResult = { ok: true; threadId: string } | CrmFailure

export interface CrmDeskMarkRequest {
  leadId: string
  action: 'skip' | 'unskip' | 'handled' | 'draft'
  draft?: CrmDraft
}

export type CrmDeskResult = { ok: true } | CrmFailure

export interface CrmImportProblem {
  line: number
  reason: string
}

export interface CrmImportTotal {
  added: number
  updated: number
  skipped: number
  problems: CrmImportProblem[]
}

export type CrmImportResult = ({ ok: true } & CrmImportTotal) | CrmFailure

export interface CrmWorkspace {
  businessId: string
  name: string
  role: 'owner' | 'admin' | 'operator' | 'member' | 'viewer' | (string & {})
  installed: boolean
  leadCount: number
  canInstall: boolean
  admins: string[]
}

export interface CrmWorkspacesOk {
  ok: true
  workspaces: CrmWorkspace[]
  personal: { leadCount: number }
}

export type CrmWorkspacesResult = CrmWorkspacesOk | Required<CrmFailure>

export type CrmInstallResult =
  { ok: true; appId: string; installed: boolean; created: boolean } | Required<CrmFailure>
