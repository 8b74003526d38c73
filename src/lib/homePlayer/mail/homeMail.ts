/** A turn reads only locally saved mail. While the teammate is set up, that is refreshed in the background. */
import { singleFlight } from '../../base/async/singleFlight'
import { MINUTE_MS } from '../../base/durations'
import { chosenAccount } from '../../integrations/google/accountId'
import type { GoogleAccounts } from '../../integrations/google/accounts/googleAccounts'
import type { GoogleMailCache } from '../../integrations/google/cache/mailCache'
import type { GoogleSessionGuard } from '../../integrations/google/sessionGuard'
import type { MailService } from '../../integrations/mail/mailService'
import { type HomeMailFacts, pickCachedMail } from './mailFacts'

const HOME_MAIL_REFRESH_MS = 10 * MINUTE_MS
const HOME_MAIL_VIEWS = ['inbox', 'unread']
const MESSAGES_PER_VIEW = 25

export interface HomeMailNeeds extends Pick<MailService, 'loadInboxSnapshot'> {
  guard: Pick<GoogleSessionGuard, 'capture' | 'run'>
  cache: Pick<GoogleMailCache, 'home'>
  accounts: Pick<GoogleAccounts, 'handleGoogleAccounts' | 'listGmailAccounts'>
}

export type HomeMail = ReturnType<typeof createHomeMail>

export function createHomeMail({ guard, cache, accounts, loadInboxSnapshot }: HomeMailNeeds) {
  let timer: NodeJS.Timeout | undefined

  /** Null without a sign-in, if that changes meanwhile, and after any failure. */
  async function forSignedIn<Value>(work: () => Promise<Value>): Promise<Value | null> {
    try {
      const context = { ok: true as const, session: await guard.capture() }
      const answer = await guard.run(context, async () => ({ ok: true as const, value: await work() }))
      return answer.ok ? answer.value : null
    } catch {
      return null
    }
  }

  /** Empty without an account, or if it is unclear which of several is meant. */
  async function resolveHomeMailAccount(): Promise<string> {
    const only = (ids: string[]) => chosenAccount(ids.length === 1 ? ids[0] : '')
    const listed = await accounts.handleGoogleAccounts({ action: 'list' })
    if (listed.unsupported)
      return only((await accounts.listGmailAccounts({})).accounts?.map(({ accountId }) => accountId) ?? [])
    const withGmail = listed.accounts?.filter(({ products }) => products?.gmail?.connected) ?? []
    return chosenAccount(listed.resolved?.gmail) || only(withGmail.map(({ account_id }) => account_id))
  }

  const refreshHomeMail = singleFlight(() =>
    forSignedIn(async () => {
      const accountId = await resolveHomeMailAccount()
      const load = (view: string) => loadInboxSnapshot({ view, accountId, limit: MESSAGES_PER_VIEW })
      if (accountId) await Promise.allSettled(HOME_MAIL_VIEWS.map(load))
    }),
  )

  return {
    /** Reads the mail of the person who is signed in during the call. */
    readHomeMail: (): Promise<HomeMailFacts | null> =>
      forSignedIn(async () => pickCachedMail(await cache.home())),

    startHomeMailRefresh(): void {
      if (timer) return
      timer = setInterval(refreshHomeMail, HOME_MAIL_REFRESH_MS).unref()
      void refreshHomeMail()
    },

    stopHomeMailRefresh(): void {
      clearInterval(timer)
      timer = undefined
    },
  }
}
