import type { CareerXpProfile, CurrentOperatorProfile, OperatorMemberScorecard } from '../../types'
import type { BackendClient } from '../backend/backendClient'
import { createSharedResultCache } from '../backend/sharedResultCache'
import { accountMarker } from '../backend/staleReads'
import { isRecord } from '../base/json/json'
import { compactIdentityField, endpointError, failureText } from './answerValues'
import type { GetConfigPayload, MainConfig } from './configuration'
import { type OperatorIdentity, operatorFallbackFromConfig, operatorFromBackend } from './operatorProfile'

/** What other areas know about the person's work. */
export interface Achievements {
  buildCareerXpProfile: (projectPath: string) => Promise<CareerXpProfile | null>
  scorecards: {
    buildOperatorScorecard: (of: {
      workspaceRoot: string
      operator: OperatorIdentity
    }) => Promise<OperatorMemberScorecard>
    /** Answers where the card was written. */
    writeOperatorScorecard: (scorecard: OperatorMemberScorecard, projectPath: string) => Promise<string>
  }
}

export interface CurrentOperatorNeeds {
  env: NodeJS.ProcessEnv
  /** The name under which the person uses this computer. */
  systemUsername: () => string
  getConfigPayloadAsync: GetConfigPayload
  apiJsonCached: BackendClient['apiJsonCached']
  /** The path of a registered project, or null. */
  safeProjectPathAsync: (projectPath: string) => Promise<string | null>
  achievements: Achievements
}

/** Tells who the signed-in person is and what they have achieved in a project. */
export function createCurrentOperator(needs: CurrentOperatorNeeds) {
  const { env, systemUsername, apiJsonCached, achievements } = needs
  // Only builds under way are shared: what has been built is told once.
  const builds = createSharedResultCache<CurrentOperatorProfile>({ ttlMs: 0 })

  return async function loadCurrentOperator(projectPath?: string | null): Promise<CurrentOperatorProfile> {
    const project = projectPath && (await needs.safeProjectPathAsync(projectPath))
    const folder = project || process.cwd()
    const config = await needs.getConfigPayloadAsync({ includeCli: false })
    return builds.get(JSON.stringify([folder, accountMarker(config)]), async () => {
      const operator = await identify(config)
      const careerXp = await achievements.buildCareerXpProfile(folder)
      return { ...operator, careerXp, projectScore: await scoreOf(operator, folder) }
    })
  }

  async function identify(config: MainConfig): Promise<OperatorIdentity> {
    const { backendUrl, authToken: token, userEmail } = config
    const fallback = operatorFallbackFromConfig(config, localOperatorUsername(userEmail))
    if (!token) return fallback
    const reads = await Promise.allSettled(
      ['/api/profile/me', '/api/identity/me'].map(route =>
        apiJsonCached(backendUrl, route, { token, timeoutMs: 5000 }, { ttlMs: 30_000 }),
      ),
    )
    const [profile, identity] = reads.map(read =>
      read.status === 'fulfilled' && isRecord(read.value) ? read.value : undefined,
    )
    if (profile || identity) return operatorFromBackend(profile, identity, fallback)
    return { ...fallback, error: reads.map(endpointError).filter(Boolean).join(' / ') }
  }

  function localOperatorUsername(email: string): string {
    const names = [env.NUVRO_USERNAME, systemUsername(), email.split('@')[0]]
    return names.map(compactIdentityField).find(Boolean) ?? ''
  }

  async function scoreOf(operator: OperatorIdentity, folder: string): Promise<OperatorMemberScorecard> {
    const { scorecards } = achievements
    try {
      const scorecard = await scorecards.buildOperatorScorecard({ workspaceRoot: folder, operator })
      // The person sees the score also when the project's copy can't be written.
      const outputPath = await scorecards.writeOperatorScorecard(scorecard, folder).catch(() => undefined)
      return { ...scorecard, ...(outputPath && { outputPath }) }
    } catch (error) {
      return { ...NO_SCORE, error: failureText(error) }
    }
  }
}

const NO_SCORE: OperatorMemberScorecard = {
  schema: 'nuvro.operator_scorecard.v1',
  score: 0,
  label: 'Score unavailable',
  stats: {
    reviewedTasks: 0,
    prooffulReviews: 0,
    agentLoopsAssisted: 0,
    commits: 0,
    receipts: 0,
    journalLines: 0,
  },
  evidence: [],
}
