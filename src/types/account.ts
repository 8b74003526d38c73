import type { CliReadiness } from './engines'
import type { CareerXpProfile, OperatorMemberScorecard } from './operator'
import type { Result } from './result'

export type ChatMode = 'local' | 'remote'

/** What every window loads first. It never carries a credential. */
export interface TarquenConfig {
  mode: ChatMode
  backendUrl: string
  appUrl?: string
  agentId: string
  signedIn: boolean
  /** Only a new sign-in helps. */
  signInExpired?: boolean
  /** A random mark of the signed-in person: it changes with the person, not with a renewed sign-in. */
  accountSession?: string
  /** Names the signed-in person in what this computer keeps for them; empty when nobody is. */
  accountOwner?: string
  legacyChatsAllowed?: boolean
  userId?: string
  userEmail: string
  /** Where chats without a project work. */
  cwd: string
  internalBuild?: boolean
  debug?: {
    showInternalReceipts: boolean
    receiptsDir: string
    telemetryFile: string
    voiceTelemetryFile: string
  }
  cli?: CliReadiness
}

/** Whether the person can work now, and where. */
export interface NuvroReadiness {
  ok: boolean
  credits: {
    balance: number
    /** False: the balance couldn't be read. Then it is unavailable, not 0. */
    known: boolean
    lifetimeSpent?: number
    balanceUsd?: number
  }
  cloud: {
    ready: boolean
    reason: string
    agentId?: string
    status?: string
    endpoint?: string | null
  }
  /** The person's own computer first. */
  computers: ReadyComputer[]
  local: CliReadiness
  /** The product's own command-line tool. */
  nuvroCli?: { ok: boolean; detail: string }
  error?: string | null
  signInExpired?: boolean
}

export interface ReadyComputer {
  id: string
  name: string
  type: 'personal' | 'business'
  ready: boolean
  status: string
  agentId?: string
  businessId?: string
  workspaceId?: string
  authMode?: string
  endpoint?: string | null
  detail?: string
}

/** A tool that the setup screen can install. */
export type BootstrapTool = 'claude' | 'codex' | 'nuvro'

export type BootstrapInstallResult = Result<{
  tool?: BootstrapTool
  label?: string
  logPath?: string
  /** How to undo the installation by hand. */
  rollback?: string
  output?: string
  code?: 'confirm_installer_required' | 'missing_prerequisite' | 'human_intent_required' | (string & {})
  /** With `missing_prerequisite`: the command that is missing. */
  prerequisite?: string
}>

/** The signed-in person, with what they have achieved. */
export interface CurrentOperatorProfile {
  ok: boolean
  source: 'nuvro_backend' | 'local_credentials' | (string & {})
  userId: string
  memberId: string
  email: string
  username: string
  displayName: string
  accountName: string
  role: string
  credits: number | null
  isPublic: boolean | null
  onboardingCompleted: boolean | null
  updatedAt: string | null
  projectScore: OperatorMemberScorecard | null
  careerXp: CareerXpProfile | null
  /** Why the profile is incomplete; else empty. */
  error: string
}
