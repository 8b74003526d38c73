/** The desktop orb: what it proposes, the jobs that were approved, and the computer on which it works. */

/** One real job for one member. */
export interface OrbHandoff {
  member: string
  title: string
  instruction: string
  result: string
}

export type OrbComputer = 'this-mac' | 'cloud'

export interface OrbCloudWorkspace {
  businessId: string
  workspaceId: string
  name: string
}

export interface OrbJob {
  id: string
  projectPath: string
  member: string
  title: string
  instruction: string
  expectedResult: string
  executor: OrbComputer
  /** `unknown` is a cloud job that was sent and not confirmed. */
  state: 'queued' | 'running' | 'done' | 'failed' | 'unknown'
  /** What is known to have happened, in words for the person. */
  evidence: string[]
  startedAt: number
  updatedAt: number
  /** The task that tracks a job on this Mac. */
  taskId?: string
}

export interface OrbCloudJob extends OrbJob {
  /** The approval's identity, here and at the backend. */
  key: string
  cloudComputerName: string
  workspace: OrbCloudWorkspace
  accountId: string
  agentId: string
  /** The mission, stored before it is sent. */
  body?: Record<string, unknown>
  missionId?: string
}

export interface OrbComputerSetting {
  target: OrbComputer
  /** The last one chosen. It stays while the target is this Mac. */
  workspace?: OrbCloudWorkspace
  /** Oldest first. */
  jobs: OrbCloudJob[]
}

export interface OrbComputerSelection extends OrbComputerSetting {
  accountId: string
  /** Those that the person may choose. */
  workspaces: OrbCloudWorkspace[]
}

/** What each action of `desktopOrbCloud` answers beside `ok`. */
export interface OrbCloudAnswers {
  load: OrbComputerSelection
  select: OrbComputerSelection
  invalidate: object
  poll: { jobs: OrbCloudJob[] }
  context: { members: { slug: string; role: string; agentId: string }[]; beats: string[] }
  think: { text: string }
  approve: { job: OrbCloudJob }
}
