/** The person's Google accounts and the sign-in of another one, while they are shown. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { GoogleAccountsResult } from '../../../types'
import {
  connectedLine,
  GOOGLE_PRODUCTS,
  googleConnectConfirmation,
  type PendingSignIn,
  unfinishedSignInText,
} from './googleSentences'
import type { Scope } from './integrationsReducer'

const POLL_MS = 2500
const PATIENCE_MS = 180_000

export interface GoogleAccountsState {
  kind: 'initial' | 'starting' | 'waiting' | 'failed' | 'denied' | 'connected' | 'timedOut'
  isWorking: boolean
  error: string
  notice: string
  data?: GoogleAccountsResult
}

type Request = Parameters<Bridge['googleAccounts']>[0]

export type GoogleAccounts = ReturnType<typeof createGoogleAccounts>

/** `onChange` is called when connections may have changed. */
export function createGoogleAccounts(
  bridge: Pick<Bridge, 'googleAccounts'>,
  scope: Scope,
  onChange: () => void,
) {
  const state = createStore<GoogleAccountsState>(() => ({
    kind: 'initial',
    isWorking: false,
    error: '',
    notice: '',
  }))
  /** Answers about any other sign-in are ignored. */
  let pending: PendingSignIn | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  const ask = (request: Request, failure = ''): Promise<GoogleAccountsResult> =>
    bridge.googleAccounts({ ...request, ...scope }).then(
      answer => (answer.ok ? answer : { ...answer, error: answer.error || failure }),
      () => ({ ok: false, error: failure }),
    )

  function endSignIn(news: Partial<GoogleAccountsState> = {}): void {
    pending = undefined
    clearTimeout(timer)
    state.setState(news)
  }

  async function reload(): Promise<boolean> {
    const data = await ask({ action: 'list' }, 'Could not load Google accounts.')
    state.setState(data.ok || data.unsupported ? { data } : { error: data.error })
    const notice = googleConnectConfirmation(data, pending)
    if (notice) {
      endSignIn({ kind: 'connected', notice })
      onChange()
    }
    return data.ok
  }

  async function startGoogleSignIn(accountId?: string, products = GOOGLE_PRODUCTS): Promise<void> {
    if (accountId !== undefined && !/^[a-z\d-]{1,32}$/.test(accountId))
      return state.setState({ error: 'Use 1 to 32 lowercase letters, numbers, or hyphens.' })
    endSignIn({ kind: 'starting', isWorking: true, error: '', notice: '' })
    const signIn = { accountId, products, before: state.getState().data?.accounts ?? [] }
    pending = signIn
    const answer = await ask({ action: 'start', accountId, products }, 'Could not start Google sign-in.')
    state.setState({ isWorking: false })
    if (pending !== signIn) return
    if (!answer.ok) return endSignIn({ kind: 'failed', error: answer.error })
    state.setState({ kind: 'waiting', notice: 'Finish sign-in in your browser, then return here.' })
    if (answer.state) pollGoogleSignIn(signIn, answer.state, Date.now() + PATIENCE_MS)
  }

  function pollGoogleSignIn(signIn: PendingSignIn, stateId: string, deadline: number): void {
    timer = setTimeout(async () => {
      // A failed request tells nothing about the sign-in.
      const answer = await bridge
        .googleAccounts({ action: 'startStatus', state: stateId, ...scope })
        .catch(() => undefined)
      if (pending !== signIn) return
      if (answer && (!answer.ok || answer.expired || answer.unsupported || answer.status === 'error'))
        await explain(answer)
      else if (answer?.status === 'connected') {
        endSignIn({ kind: 'connected', notice: connectedLine(answer) })
        onChange()
        await reload()
      } else if (Date.now() < deadline) pollGoogleSignIn(signIn, stateId, deadline)
      // The sign-in stays pending: the list confirms it when the person returns.
      else
        state.setState({
          kind: 'timedOut',
          notice: 'Sign-in is still pending. Return here after finishing in your browser.',
        })
    }, POLL_MS)
  }

  async function explain(answer: GoogleAccountsResult): Promise<void> {
    endSignIn({ kind: 'denied', isWorking: true, notice: 'Checking Google accounts and business settings.' })
    const [isReloaded, business] = await Promise.all([
      reload(),
      scope.businessId ? ask({ action: 'businessStatus' }) : ({ ok: true } as GoogleAccountsResult),
    ])
    const notice = unfinishedSignInText(answer, {
      isRefreshed: isReloaded && business.ok,
      isBusinessDisconnected: business.ok && business.google?.connected === false,
    })
    state.setState({ isWorking: false, notice })
    onChange()
  }

  return {
    state,
    reload,
    startGoogleSignIn,
    async runGoogleAccountsAction(request: Request): Promise<boolean> {
      state.setState({ isWorking: true, error: '' })
      const { ok, error, notice = '' } = await ask(request, 'Could not update Google accounts.')
      state.setState(ok ? { notice } : { error })
      if (ok) {
        await reload()
        onChange()
      }
      state.setState({ isWorking: false })
      return ok
    },
    close: () => endSignIn(),
  }
}
