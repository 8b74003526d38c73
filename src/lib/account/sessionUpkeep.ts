import { HOUR_MS, MINUTE_MS } from '../base/durations'
import type { NuvroCredentials } from './credentials'
import type { NuvroSession, RenewalTrigger } from './nuvroSession'

export interface SessionUpkeepNeeds {
  session: NuvroSession
  loadNuvroCredsAsync: () => Promise<NuvroCredentials>
  /** With a token of its own the application leaves the saved sign-in alone. */
  env: NodeJS.ProcessEnv
}

/** When the sign-in is renewed: on a timer for computers that stay on for days, and whenever somebody uses it. */
export function createSessionUpkeep({ session, loadNuvroCredsAsync, env }: SessionUpkeepNeeds) {
  const isRenewable = ({ token, refreshToken }: NuvroCredentials) =>
    !env.TARQUEN_AUTH_TOKEN && !!token && !!refreshToken

  function renewNuvroSessionInBackground(credentials: NuvroCredentials, trigger: RenewalTrigger): void {
    if (isRenewable(credentials)) session.ensureFresh(credentials, { trigger })
  }

  return {
    renewNuvroSessionInBackground,

    /** Credentials for right now. Only a token that lapses within the minute is worth waiting for a new one. */
    async freshNuvroCredsAsync(credentials: NuvroCredentials): Promise<NuvroCredentials> {
      if (isRenewable(credentials) && session.dueForRenewal(credentials.token!, MINUTE_MS)) {
        return session.ensureFresh(credentials, { trigger: 'config_expired' })
      }
      renewNuvroSessionInBackground(credentials, 'config')
      return credentials
    },

    /** Answers the function that ends it. */
    startNuvroSessionRenewLoop(): () => void {
      const tick = async () => renewNuvroSessionInBackground(await loadNuvroCredsAsync(), 'timer')
      const first = setTimeout(tick, MINUTE_MS / 3).unref()
      const regular = setInterval(tick, 6 * HOUR_MS).unref()
      return () => {
        clearTimeout(first)
        clearInterval(regular)
      }
    },
  }
}
