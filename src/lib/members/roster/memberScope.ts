import { projectNuvroConfig } from '../../account/projectNuvroConfig'
import { cleanText } from './cleanFields'

const SCOPES = ['personal', 'business', 'app'] as const

export interface MemberScope {
  scope: (typeof SCOPES)[number]
  /** The business or the app; else empty. */
  scopeId: string
}

/** Whose members the backend is asked for, by the project's own configuration. */
export async function getProjectMemberScope(root: string): Promise<MemberScope> {
  const config = await projectNuvroConfig(root)
  const setting = (...keys: string[]) =>
    keys
      .flatMap(key => [config[key], config[key.toLowerCase()]])
      .map(cleanText)
      .find(Boolean) ?? ''
  const ids = {
    personal: '',
    business: setting('business_id', 'businessId'),
    app: setting('app_id', 'appId'),
  }
  const named = setting('member_scope', 'memberScope', 'scope')
  const scope = SCOPES.find(scope => scope === named) ?? SCOPES.find(scope => ids[scope]) ?? 'personal'
  return { scope, scopeId: ids[scope] }
}
