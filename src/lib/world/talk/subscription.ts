/** The person's Claude subscription pays for a talk, never a key from the environment. */
import { isRecent } from '../../base/durations'
import { recordOf, trimmedTextOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import { ASK_FOR_SIGN_IN } from '../../engines/claude/claudeReadiness'

const TRUSTED_MS = 300_000

const WORLD_ENV_KEYS = [
  ...['PATH', 'HOME', 'USER', 'LOGNAME', 'SHELL', 'TMPDIR', 'LANG', 'LC_ALL', 'LC_CTYPE', 'TERM'],
  ...['__CF_USER_TEXT_ENCODING', 'CLAUDE_CONFIG_DIR'],
]

type Subscription = ReturnType<typeof subscriptionObservation>

export const worldTalkEnvironment = (accountEnv: NodeJS.ProcessEnv): NodeJS.ProcessEnv =>
  Object.fromEntries(
    Object.entries(accountEnv).filter(
      ([name, value]) => WORLD_ENV_KEYS.includes(name) && value !== undefined,
    ),
  )

export function createSubscriptionProbe(runProcessCapture: RunProcessCapture) {
  let known: { account: string; checkedAt: number; subscription: Subscription } | undefined

  return async function worldClaudeSubscription(
    env: NodeJS.ProcessEnv,
    binary: string,
  ): Promise<Subscription> {
    const account = JSON.stringify([binary, env.CLAUDE_CONFIG_DIR ?? ''])
    if (known?.account === account && isRecent(known.checkedAt, TRUSTED_MS)) return known.subscription
    const { ok, stdout } = await runProcessCapture(binary, ASK_FOR_SIGN_IN, {
      env,
      timeoutMs: 5000,
      maxOutput: 20_000,
    })
    const subscription = ok ? subscriptionObservation(jsonOf(stdout)) : null
    if (subscription) known = { account, checkedAt: Date.now(), subscription }
    return subscription
  }
}

function subscriptionObservation(status: unknown) {
  const { loggedIn, authMethod, apiProvider, subscriptionType: plan } = recordOf(status)
  const subscriptionType = trimmedTextOf(plan).slice(0, 40)
  return loggedIn === true && authMethod === 'claude.ai' && apiProvider === 'firstParty' && subscriptionType
    ? { authMethod, apiProvider, subscriptionType }
    : null
}
