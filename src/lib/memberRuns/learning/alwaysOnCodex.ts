/**
 * Whether a keep-working tick can run Codex on the teammate's model, and how. A refusal of the model travels in the
 * receipts, so that the next ticks don't buy it again.
 */
import { createFileQueue } from '../../base/files/fileQueue'
import { listOf, recordOf, textOf } from '../../base/json/fields'
import { createAgentPathEnv } from '../../base/process/agentPathEnv'
import { queryCodexModels } from '../../engines/catalog/queryCodexModels'
import { CODEX_ACCOUNTS, createEngineAccounts } from '../../engines/engineAccounts'
import { activeMemberEngineHold } from '../../members/brain/engineHolds'
import { findCodexBinary, type ProgramPlaces } from '../lanes/findProgram'

/** The receipt keeps it as `always_on_codex`. */
export interface AlwaysOnCodexState {
  binary: string
  account: string
  /** When the member was switched to keep working. */
  enabledAt: string | null
  rejected: string[]
  rejectedAt: string | null
}

export interface CodexPlanRequest {
  binary?: string | null
  model: string
  /** The state as the latest file has it. */
  previous?: unknown
  enabledAt?: string | null
  effort: string
}

export interface AlwaysOnCodexPlan {
  binary: string
  env: NodeJS.ProcessEnv
  available: boolean
  effort: string
  state: AlwaysOnCodexState
}

export async function resolveAlwaysOnCodex(
  places: ProgramPlaces,
  { model, effort, ...request }: CodexPlanRequest,
): Promise<AlwaysOnCodexPlan> {
  const accounts = createEngineAccounts(CODEX_ACCOUNTS, {
    ...places,
    agentPathEnv: createAgentPathEnv(places),
    queueFileOperation: createFileQueue().queueFileOperation,
  })
  const profile = await accounts.activeProfile()
  const env = accounts.accountEnv(profile)
  const binary = await findCodexBinary(places, request.binary)
  // Asks this program and account: two installs on one computer may know different models.
  const catalog = await queryCodexModels({ binary, env, cwd: places.home })
  const selected = catalog?.models.find(({ id }) => id === model)

  const setup = { binary, account: profile.id, enabledAt: request.enabledAt || null }
  const previous = recordOf(request.previous)
  const refusal = { engine: 'codex', model, at: textOf(previous.rejectedAt) }
  const isRefused =
    Object.entries(setup).every(([name, value]) => (previous[name] ?? null) === value) &&
    listOf(previous.rejected).includes(model) &&
    activeMemberEngineHold({ agent: 'codex', model }, refusal)
  return {
    binary,
    env,
    available: !isRefused && (!catalog || selected !== undefined),
    effort: effortAmong(selected?.efforts ?? [], effort),
    state: { ...setup, rejected: isRefused ? [model] : [], rejectedAt: isRefused ? refusal.at : null },
  }
}

const effortAmong = (offered: string[], wanted: string): string =>
  [wanted, 'medium'].find(effort => offered.includes(effort)) ?? offered[0] ?? wanted
