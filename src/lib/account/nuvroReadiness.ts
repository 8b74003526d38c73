import type { CliReadiness, NuvroReadiness, ReadyComputer } from '../../types'
import type { BackendClient } from '../backend/backendClient'
import { finiteNumber } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { compactIdentityField, endpointError, failureText } from './answerValues'
import { cloudReadiness } from './cloudReadiness'
import type { GetConfigPayload } from './configuration'
import { projectNuvroConfig } from './projectNuvroConfig'

export interface NuvroReadinessNeeds {
  getConfigPayloadAsync: GetConfigPayload
  apiJsonCached: BackendClient['apiJsonCached']
  fetchBusinessComputers: (backendUrl: string, token: string) => Promise<ReadyComputer[]>
  checkCliReadinessAsync: () => Promise<CliReadiness>
}

const UNKNOWN_BALANCE = { balance: 0, known: false }

/** Reports whether the person can work now: their credits, their cloud computers, and the engines on this one. */
export function createNuvroReadiness(needs: NuvroReadinessNeeds) {
  const { getConfigPayloadAsync, apiJsonCached, fetchBusinessComputers, checkCliReadinessAsync } = needs

  /** Never fails as long as the engines can be looked at: the report then says what went wrong. */
  return async function getNuvroReadiness(projectFolder: string): Promise<NuvroReadiness> {
    try {
      return await buildNuvroReadiness(projectFolder)
    } catch (failure) {
      const reason = (failure instanceof Error && failure.message) || 'readiness check failed'
      return { ...notReady(reason, await checkCliReadinessAsync()), error: failureText(failure) }
    }
  }

  async function buildNuvroReadiness(projectFolder: string): Promise<NuvroReadiness> {
    const config = await getConfigPayloadAsync({ includeCli: false })
    const { backendUrl, authToken: token, signInExpired } = config
    if (!token || signInExpired) {
      return {
        ...notReady('needs Nuvro login', await checkCliReadinessAsync()),
        ...(signInExpired && { signInExpired }),
      }
    }

    const read = (route: string, ttlMs: number) => apiJsonCached(backendUrl, route, { token }, { ttlMs })
    const [credits, status, businesses, engines, project] = await Promise.allSettled([
      read('/api/credits/balance', 5000),
      read('/api/ai-computer/user/status', 10_000),
      fetchBusinessComputers(backendUrl, token),
      checkCliReadinessAsync(),
      projectNuvroConfig(projectFolder),
    ])
    if (engines.status === 'rejected') throw engines.reason

    const errors = [credits, status, businesses].map(endpointError).filter(Boolean)
    return {
      ok: credits.status === 'fulfilled' || status.status === 'fulfilled',
      credits: creditsIn(answerIn(credits)),
      ...cloudReadiness({
        personal: answerIn(status),
        businessComputers: businesses.status === 'fulfilled' ? businesses.value : [],
        configuredAgentId: config.agentId,
        projectAgentId: compactIdentityField(answerIn(project).agent_id),
      }),
      local: engines.value,
      error: errors.join(' | ') || null,
    }
  }
}

const notReady = (reason: string, local: CliReadiness): NuvroReadiness => ({
  ok: false,
  credits: UNKNOWN_BALANCE,
  cloud: { ready: false, reason },
  computers: [],
  local,
})

function creditsIn({ balance, lifetime_spent, balance_usd }: Record<string, unknown>) {
  const known = finiteNumber(balance)
  return {
    balance: known ?? 0,
    known: known !== null,
    lifetimeSpent: finiteNumber(lifetime_spent) ?? 0,
    balanceUsd: finiteNumber(balance_usd) ?? 0,
  }
}

const answerIn = (outcome: PromiseSettledResult<unknown>): Record<string, unknown> =>
  outcome.status === 'fulfilled' && isRecord(outcome.value) ? outcome.value : {}
