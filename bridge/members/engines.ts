import type {
  AcpConnectionStatus,
  AcpProductExposureRefreshResult,
  AcpTestNowRefreshResult,
  ClaudeAccountActionResult,
  ClaudeLoginResult,
  CliSession,
  CliSessionSummary,
  CodexAccountActionResult,
  CodexLoginResult,
  ImprovementStatus,
  LocalCodexImproveResult,
  ModelCatalog,
  Result,
  TarquenConfig,
} from '../../src/types'
import { bareEvent, bareRequest, request } from '../kinds'

/** The coding engines on this computer: their models, accounts, readiness and saved sessions. */
export const engines = {
  listCodexModels: bareRequest<{ id: string; label: string }[]>(),
  getModelCatalog: bareRequest<ModelCatalog | null>(),
  refreshModelCatalog: bareRequest<ModelCatalog | null>(),
  onModelCatalogChanged: bareEvent(),
  getNuvro2ModelAvailability: bareRequest<Result<{ modelIds: string[] | null; ready?: boolean }>>().on(
    'tarquen:nuvro2-model-availability',
  ),

  listClaudeAccounts: bareRequest<ClaudeAccountActionResult>(),
  startClaudeLogin: request<
    { profileId?: string; label?: string; mode?: 'claudeai' | 'console'; email?: string },
    ClaudeLoginResult
  >(),
  getClaudeLoginStatus: request<{ loginId: string }, ClaudeLoginResult>(),
  switchClaudeAccount: request<{ profileId: string }, ClaudeAccountActionResult>(),
  prewarmLocalClaude: request<
    { threadId?: string; cwd?: string; resume?: string },
    Result<{ warm?: boolean; skipped?: string }>
  >(),

  listCodexAccounts: request<{ quick?: boolean }, CodexAccountActionResult>().orEmpty(),
  startCodexLogin: request<
    { profileId?: string; label?: string; mode?: 'device' | 'browser' },
    CodexLoginResult
  >(),
  getCodexLoginStatus: request<{ loginId: string }, CodexLoginResult>(),
  switchCodexAccount: request<{ profileId: string }, CodexAccountActionResult>(),

  connectMuse: request<{ apiKey: string }, Result>().args('apiKey'),
  refreshLocalCli: request<{ quick?: boolean }, Result<{ cli?: TarquenConfig['cli'] }>>().orEmpty(),

  getAcpConnectionStatus: request<{ cwd?: string }, AcpConnectionStatus>().args('cwd'),
  refreshAcpTestNow: request<{ cwd?: string } | undefined, AcpTestNowRefreshResult>(),
  refreshAcpProductExposure: request<
    { cwd?: string; approveLiveProved?: boolean } | undefined,
    AcpProductExposureRefreshResult
  >(),

  listCursorNuvroSkills: request<
    { cwd?: string },
    Result<{
      skills: string[]
      manifests?: {
        name: string
        path: string
        aliases?: string[]
        description?: string
        otherPaths?: string[]
      }[]
      manifestCount?: number
      roots?: { path: string; exists: boolean }[]
      rootCount?: number
      rawManifestCount?: number
      duplicateSourceSkillCount?: number
      skillFreshness?: { manifestFileCount?: number; latestManifestMtimeMs?: number } | null
      skillInventoryPath?: string
      skillCompactInventoryPath?: string
      cwd?: string
      cachedAt?: number
    }>
  >().args('cwd'),

  getImprovementStatus: bareRequest<ImprovementStatus>(),
  runLocalCodexImprovement: request<{ projectPath?: string }, LocalCodexImproveResult>(),

  listCliSessions: request<
    { cwd?: string; limit?: number } | undefined,
    Result<{ sessions: CliSessionSummary[] }>
  >().on('tarquen:cli-sessions-list'),
  loadCliSession: request<{ sessionId: string }, Result<{ session: CliSession | null }>>()
    .on('tarquen:cli-session-load')
    .args('sessionId'),
  listCliCheckpoints: request<
    { sessionId: string },
    Result<{
      checkpoints: {
        checkpointId: string
        createdAt: string
        files: { relPath: string; existed: boolean }[]
      }[]
    }>
  >()
    .on('tarquen:cli-checkpoints-list')
    .args('sessionId'),
  undoCliCheckpoint: request<
    { sessionId: string; checkpointId?: string },
    Result<{ checkpointId?: string; restored?: { file: string; action: 'restored' | 'removed' }[] }>
  >().on('tarquen:cli-undo'),
}
