import type { MainBridge } from '../../../bridge/main'
import type { Account } from '../../lib/account/account'
import type { BrowserSignIn } from '../../lib/account/browserSignIn'
import type { AccountNeighbours } from '../../lib/account/neighbours'
import { answerOrRefuse } from '../../lib/base/answers'
import type { PageWindow } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import { bringToFront, type RaisableWindow } from '../../lib/windows/bringToFront'
import type { TarquenConfig } from '../../types'

export interface SignInWindow extends PageWindow, RaisableWindow {}

export interface SignInNeeds {
  bridge: MainBridge
  account: Account
  signIn: BrowserSignIn
  receiveLinks: () => Promise<boolean>
  /** Other windows, such as a question or a site's sign-in, know nothing of accounts. */
  mainAppWindows: () => readonly SignInWindow[]
  neighbours: Pick<AccountNeighbours, 'google' | 'browser'>
  logTelemetry: LogTelemetry
}

/** Signs the person in and out. Answers what takes the links that the operating system hands over. */
export function signInFeature(needs: SignInNeeds): { handleNuvroAuthUrl: (link: string) => void } {
  const { bridge, account, signIn, mainAppWindows, neighbours, logTelemetry } = needs
  const { google, browser } = neighbours

  const pages = () => mainAppWindows().map(({ webContents }) => webContents)
  const freshConfig = async (): Promise<TarquenConfig> =>
    account.rendererConfigPayload(await account.getConfigPayloadAsync())

  let isWatched = false
  bridge.listen('accountShown', ({ owner }, { sender }) => {
    account.noteShownOwner(sender, owner)
    // Before the first sign-in there is no folder to watch.
    if (!owner || isWatched) return
    isWatched = true
    // People sign in with the command-line tool, too.
    account.watchNuvroCreds(() => bridge.push(pages(), 'onAccountChanged'))
  })

  bridge.handle('openNuvroLogin', signIn.openNuvroLogin)
  bridge.handle('receiveNuvroLinks', needs.receiveLinks)
  bridge.handle('consumeNuvroAuthCode', signIn.takeWaitingCode)

  bridge.handle('exchangeNuvroCode', ({ code, state }: { code: string; state?: string }) =>
    answerOrRefuse(async () => {
      await signIn.exchange(code, state)
      browser.syncMacBrowserJobs({ recheck: true }).catch(ignored)
      return { ok: true, config: await freshConfig() }
    }, 'Sign-in failed.'),
  )

  bridge.handle('logoutNuvro', async () => {
    const finishChange = google.beginChange()
    try {
      signIn.cancel()
      // First: its message to the backend needs the sign-in.
      await browser.stopMacBrowserJobs().catch(ignored)
      // When that fails the person is still signed in, and the configuration says so.
      await account.deleteNuvroCreds().catch(ignored)
      return await freshConfig()
    } finally {
      finishChange()
    }
  })

  return {
    handleNuvroAuthUrl(link) {
      const answer = signIn.acceptLink(link)
      if (answer === 'ignored') return
      if (answer === 'rejected') {
        // The window with the sign-in says so.
        bridge.push(pages(), 'onNuvroAuthRejected')
        return
      }
      const [window] = mainAppWindows()
      logTelemetry('auth_deep_link', { ok: true })
      // Without a window the code waits for the next one to ask.
      if (!window) return
      bringToFront(window)
      bridge.push(window.webContents, 'onNuvroAuthCode', { code: answer.accepted })
    },
  }
}

const ignored = () => {}
