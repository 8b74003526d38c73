import type { Project } from '../../../types'
import type { MainConfig } from '../../account/configuration'
import type { LocalFleetStore } from './recoveryStore'
import type { readLocalArtifact, writeLocalArtifact } from './resultFiles'

export type FleetAccount = Pick<MainConfig, 'authToken' | 'backendUrl' | 'userId'>

export interface FleetRequest {
  account: FleetAccount
  pathname: string
  method: 'GET' | 'POST'
  body?: object
  headers?: Record<string, string>
}

export interface DraftRequest {
  prompt: string
  signal: AbortSignal
  maxTokens: number
  timeoutMs: number
}

export interface Draft {
  text: string
  finishReason: 'stop' | 'length'
  engineVersion?: string
}

export interface Publication {
  projectId: string
  relativePath: string
  content: string
}

/** What the worker needs from outside. */
export interface FleetNeeds {
  loadAccount(): Promise<FleetAccount>
  loadProject(projectId: string): Promise<Project>
  /** An HTTP failure has a `statusCode`. */
  request(request: FleetRequest): Promise<unknown>
  store: LocalFleetStore
  homeAvailable(): Promise<boolean>
  runHomeDraft(request: DraftRequest): Promise<Draft>
  writeLocal: typeof writeLocalArtifact
  readLocal: typeof readLocalArtifact
  publishArtifact(
    publication: Publication,
  ): Promise<{ ok: boolean; evidence?: { verified: boolean; verification: string } }>
  verifyArtifact(publication: Publication): Promise<{ ok: boolean; verified?: boolean }>
  clock(): number
  heartbeatMs?: number
  draftLimitMs?: number
}
