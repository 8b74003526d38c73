import type { Settings } from '../application/settings'
import type { ApiJson } from '../backend/apiJson'
import { isHttpUrl } from '../base/text/webAddress'
import { authCodeOf, readAuthLink } from './authLink'
import type { CredentialsStore } from './credentialsStore'
import { createPendingLogin } from './pendingLogin'

export interface BrowserSignInNeeds {
  settings: Pick<Settings, 'appUrl' | 'backendUrl'>
  apiJson: ApiJson
  openOrdinaryExternal: (url: string) => Promise<void>
  saveNuvroCreds: CredentialsStore['saveNuvroCreds']
  now?: () => number
}

export type BrowserSignIn = ReturnType<typeof createBrowserSignIn>

/** Signs the person in through the web app's own page in their browser, which hands back a one-time code. */
export function createBrowserSignIn(needs: BrowserSignInNeeds) {
  const { settings, apiJson, openOrdinaryExternal, saveNuvroCreds, now } = needs
  const login = createPendingLogin(now)

  return {
    /** False when no browser could be asked to open the page. */
    async openNuvroLogin(): Promise<boolean> {
      if (!isHttpUrl(settings.appUrl)) return false
      const state = login.start()
      const page = new URL('/auth/cli', settings.appUrl)
      page.search = new URLSearchParams({ source: 'desktop', state }).toString()
      try {
        await openOrdinaryExternal(page.href)
        return true
      } catch {
        login.drop(state)
        return false
      }
    },

    /** Takes a link that the operating system handed over. The code then waits for a window to exchange it. */
    acceptLink(link: string): { accepted: string } | 'rejected' | 'ignored' {
      const answer = readAuthLink(link)
      if (!answer) return 'ignored'
      return login.accept(answer) ? { accepted: answer.code } : 'rejected'
    },

    takeWaitingCode: login.takeWaitingCode,

    /** Exchanges a code for the person's sign-in and saves that. Fails with a sentence for the person. */
    async exchange(typed: unknown, givenState: string | null = null): Promise<void> {
      const code = authCodeOf(typed)
      if (!code) throw new Error('Paste the full sign-in code.')
      // Used up before anything is waited for: of a link and a pasted code that come together, one passes.
      const state = login.consume(givenState)
      if (!state) {
        throw new Error('Start sign-in in Nuvro again. This login is missing, expired, or already used.')
      }
      const options = { method: 'POST', body: { code, state } }
      await saveNuvroCreds(await apiJson(settings.backendUrl, '/api/auth/cli/exchange', options))
    },

    cancel: () => login.drop(),
  }
}
