/**
 * How Claude Code reaches its model: under the person's own sign-in, or through the product's proxy with the product's
 * sign-in.
 */
import type { ClaudeAccountProfile } from '../../../types'
import type { NuvroCredentials } from '../../account/credentials'
import { isSwitchedOn, type Settings } from '../../application/settings'
import type { EngineAccounts } from '../engineAccounts'
import { isInternalClaudeMode } from '../findEngine'

export interface ClaudeEnvironmentNeeds {
  env: NodeJS.ProcessEnv
  settings: Pick<Settings, 'backendUrl'>
  accounts: Pick<EngineAccounts<ClaudeAccountProfile>, 'accountEnv'>
  account: { loadNuvroCredsAsync(): Promise<NuvroCredentials> }
}

export type ClaudeEnvironment = ReturnType<typeof createClaudeEnvironment>

export function createClaudeEnvironment({ env, settings, accounts, account }: ClaudeEnvironmentNeeds) {
  function shouldUseClaudeProxy(): boolean {
    const choice = env.TARQUEN_USE_CLAUDE_PROXY?.toLowerCase() ?? ''
    if (isInternalClaudeMode(env) || ['0', 'false', 'no', 'off'].includes(choice)) return false
    return isSwitchedOn(choice) || Boolean(env.TARQUEN_CLAUDE_PROXY_URL)
  }

  const proxyToken = async (): Promise<string> =>
    env.TARQUEN_AUTH_TOKEN || ((await account.loadNuvroCredsAsync()).token ?? '')

  const proxyUrl = () =>
    (env.TARQUEN_CLAUDE_PROXY_URL || env.TARQUEN_PROXY_URL || `${settings.backendUrl}/v1`).replace(/\/$/, '')

  return {
    shouldUseClaudeProxy,
    proxyToken,

    /** The environment of every Claude Code process that talks to a model. */
    async claudeProcessEnv(profile?: ClaudeAccountProfile): Promise<NodeJS.ProcessEnv> {
      const accountEnv = accounts.accountEnv(profile)
      if (!shouldUseClaudeProxy()) return accountEnv
      const { ANTHROPIC_API_KEY: _key, ANTHROPIC_AUTH_TOKEN: _token, ...others } = accountEnv
      const token = await proxyToken()
      return {
        ...others,
        ANTHROPIC_BASE_URL: proxyUrl(),
        ...(token && { ANTHROPIC_AUTH_TOKEN: token, ANTHROPIC_API_KEY: token }),
        TARQUEN_CLAUDE_PROXY_MODE: 'customer',
      }
    },
  }
}
