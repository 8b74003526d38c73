import type { CurrentOperatorProfile } from '../../types'
import { booleanOf, finiteNumber } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { compactIdentityField as text } from './answerValues'
import type { MainConfig } from './configuration'

/** Who somebody is, without what they have achieved. */
export type OperatorIdentity = Omit<CurrentOperatorProfile, 'projectScore' | 'careerXp'>

/** What is known of the person without asking the backend. */
export function operatorFallbackFromConfig(config: MainConfig, username: string): OperatorIdentity {
  const { userId, userEmail: email, authToken } = config
  return {
    ok: false,
    source: 'local_credentials',
    userId,
    memberId: memberIdOf(userId),
    email,
    username,
    displayName: email || username,
    accountName: '',
    role: '',
    credits: null,
    isPublic: null,
    onboardingCompleted: null,
    updatedAt: null,
    error: authToken ? 'Nuvro profile was not loaded yet.' : 'Sign in to Nuvro.',
  }
}

/** Joins the backend's two records of a person. Either may be missing, but not both. */
export function operatorFromBackend(
  profile: Record<string, unknown> = {},
  identity: Record<string, unknown> = {},
  fallback: OperatorIdentity,
): OperatorIdentity {
  const userId = text(profile.id) || text(identity.id) || fallback.userId
  const metadata = isRecord(profile.metadata) ? profile.metadata : {}
  return {
    ok: true,
    source: 'nuvro_backend',
    userId,
    memberId: memberIdOf(userId),
    email: text(profile.email) || fallback.email,
    username: text(identity.username) || fallback.username,
    displayName: text(identity.display_name) || text(identity.displayName),
    accountName: text(profile.name),
    role: text(profile.role),
    credits: finiteNumber(profile.credits),
    isPublic: booleanOf(identity.is_public),
    onboardingCompleted: booleanOf(metadata.onboarding_completed),
    updatedAt:
      text(profile.updated_at || profile.updatedAt || identity.created_at || identity.createdAt) || null,
    error: '',
  }
}

const memberIdOf = (userId: string) => userId && `user:${userId}`
