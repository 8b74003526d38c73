/** Engines, their models, and whether they can run on this computer. */
import type { ENGINES } from '../lib/engines/engineFacts'
import type { Result } from './result'

/** An engine of this computer. */
export type CatalogEngineId = (typeof ENGINES)[number]['id']

export type Backend =
  | CatalogEngineId
  | 'claude-acp'
  | 'codex-acp'
  | 'nuvro2-fast'
  | 'nuvro2-pro'
  | 'nuvro2-max'
  | 'nuvro-api'
  | 'nuvro'
  | 'home'
  | 'qv'
  | AcpRegistryBackend

/** An agent from the public registry. */
export type AcpRegistryBackend = `acp-registry:${string}`

/** Who answers a question asked in the mail or the calendar. */
export type LifeAppEngine = 'nuvro2-fast' | 'nuvro2-pro' | 'nuvro2-max' | 'codex' | 'claude-acp'

export type CodexSpeedMode = 'standard' | 'fast' | 'ultrafast'

/** The models that an engine picker offers. */
export interface ModelCatalog {
  version: 1
  updatedAt: number
  engines: Record<CatalogEngineId, CatalogEngine>
  sources: { live: CatalogEngineId[]; remote: boolean }
}

export interface CatalogEngine {
  /** The id of one of the models. */
  recommended: string | null
  models: CatalogModel[]
}

export interface CatalogModel {
  id: string
  label: string
  efforts?: ('low' | 'medium' | 'high' | 'xhigh' | 'max' | 'ultra')[]
  /** Beyond the standard speed. Empty: only the standard one; absent: not known. */
  speedModes?: ('fast' | 'ultrafast')[]
}

/** `missing` is told only by a check that ran the program or looked everywhere for it. */
export type EngineStatus = 'ok' | 'unknown' | 'missing'

/** The readiness of every engine that runs on this computer. */
export interface CliReadiness extends Omit<Record<CatalogEngineId, EngineReadiness>, 'cursor' | 'muse'> {
  claude: ClaudeCliReadiness
  codex: CodexCliReadiness
  cursor: CursorReadiness
  muse: MuseReadiness
}

export interface EngineReadiness {
  /** The engine may be offered. */
  ok: boolean
  status: EngineStatus
  /** The program's path, or its bare name when it wasn't found. */
  command: string
  detail: string
  /** Signed in; null when nobody looked. */
  auth: boolean | null
  authDetail: string
}

export type MuseReadiness = Pick<EngineReadiness, 'ok' | 'status' | 'auth' | 'detail'>

export interface CursorReadiness {
  ok: boolean
  sdkRuntime: 'local' | 'backend' | 'signed_out'
  command: string
  detail: string
  /** For whoever looks into a problem. */
  operatorDetail: string
  usesBackendKey: boolean
}

export interface ClaudeCliReadiness extends EngineReadiness {
  versionDetail?: string
  runtime?: null
  runtimeDetail?: string
  proxy?: boolean
  /** The account fields are absent in a snapshot that ran no program. */
  activeProfileId?: string
  accountLabel?: string
  claudeConfigDir?: string
  accounts?: ClaudeAccountsStatus
}

export interface CodexCliReadiness extends EngineReadiness {
  /** Found out by running the program. */
  verified?: boolean
  appServer?: boolean | null
  appServerDetail?: string
  activeProfileId?: string
  accountLabel?: string
  codexHome?: string
  accounts?: CodexAccountsStatus
}

interface AccountProfile {
  /** "default" is the engine's ordinary configuration. */
  id: string
  label: string
  /** Its folder is the application's own. */
  managed: boolean
  createdAt: string | null
  updatedAt: string | null
  active?: boolean
  ok?: boolean
  auth?: boolean | null
  detail?: string
  authDetail?: string
}

export interface ClaudeAccountProfile extends AccountProfile {
  claudeConfigDir: string
  versionDetail?: string
  email?: string | null
  authMethod?: string | null
  subscriptionType?: string | null
}

export interface CodexAccountProfile extends AccountProfile {
  codexHome: string
  appServer?: boolean | null
  appServerDetail?: string
}

export interface ClaudeAccountsStatus {
  activeProfileId: string
  profiles: ClaudeAccountProfile[]
}

export interface CodexAccountsStatus {
  activeProfileId: string
  profiles: CodexAccountProfile[]
}

export type ClaudeAccountActionResult = Result<{
  claude?: ClaudeCliReadiness
}>

export type CodexAccountActionResult = Result<{
  codex?: CodexCliReadiness
}>

/** Where an engine's own sign-in stands. */
interface LoginResult {
  ok: boolean
  pending: boolean
  done?: boolean
  loginId?: string
  profileId?: string
  label?: string
  /** What the engine's program has said so far. */
  output?: string
  /** Its exit code. */
  status?: number | null
  error?: string | null
}

export interface ClaudeLoginResult extends LoginResult {
  claudeConfigDir?: string
  mode?: 'claudeai' | 'console'
}

export interface CodexLoginResult extends LoginResult {
  codexHome?: string
  mode?: 'device' | 'browser'
}

/** How one unattended improvement of a project by Codex went. The change waits in a worktree of its own. */
export interface LocalCodexImproveResult {
  /** Present only when nothing was started. */
  ok?: false
  status:
    | 'started'
    | 'blocked'
    | 'failed'
    | 'no_change'
    | 'candidate_ready'
    | 'error'
    | 'unknown'
    | (string & {})
  decision?: 'hold' | 'review_candidate' | (string & {})
  projectPath?: string
  worktreePath?: string
  receiptPath?: string
  /** The commit that the worktree was cut from. */
  worktreeSource?: string
  candidateHead?: string
  candidateHeadShort?: string
  failedGate?: string
  holdReason?: string
  codexStatus?: string
  diffCheckStatus?: string
  verifierStatus?: string
  statusCheckStatus?: string
  model?: string
  reasoningEffort?: string
  /** Counts, as the next two. */
  filesChanged?: number
  reviewableFilesChanged?: number
  generatedStateFilesChanged?: number
  preflight?: {
    ok: boolean
    reason?: string
    sourceRef?: string
    sourceHead?: string
    sourceHeadShort?: string
    conflicts?: string[]
    trackedChanges?: string[]
    generatedStateChanges?: string[]
  } | null
  durationMs?: number | null
  createdAt?: string | null
  error?: string
}

/** What the receipts of past turns say about the engines. */
export interface ImprovementStatus {
  enabled: boolean
  customerVisible: boolean
  trainingUploadEnabled: boolean
  dataMode: string
  receiptsDir: string
  telemetryFile: string
  totals: {
    receipts: number
    eligible: number
    successful: number
    failed: number
    interrupted: number
    budgetExhausted: number
  }
  models: {
    model: string
    count: number
    eligible: number
    avgLatencyMs: number | null
    avgToolEvents: number
  }[]
  recent: {
    requestId: string
    threadId: string
    model: string
    status: string
    score: number | null
    expectation: string
    latencyMs: number | null
    toolCount: number
    filesChanged: number
    eligible: boolean
    createdAt: string | null
    path: string
  }[]
  candidate: null
  localCodex?: LocalCodexImproveResult | null
  error?: string
}

/** A session of `qv`, as its index lists it. */
export interface CliSessionSummary {
  id: string
  cwd: string
  /** Its lane, such as `pro`. */
  mode: string
  title: string
  turns: number
  credits: number
  updatedAt: string
}

export interface CliSession extends Omit<CliSessionSummary, 'updatedAt'> {
  history: { role: 'user' | 'assistant'; content: string }[]
  diffs: unknown[]
}
