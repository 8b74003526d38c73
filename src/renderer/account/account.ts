/**
 * Who is signed in, and how a person does it: their browser opens the sign-in page, and what comes back is a code. A
 * link brings it here by itself, or the person pastes it.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import type { TarquenConfig } from '../../types'

export interface AccountState {
  /** Absent until the main process has answered. */
  config?: TarquenConfig
  isSigningIn: boolean
  /** The sign-in page is being opened, or a code checked. */
  isBusy: boolean
  /** What went wrong, and what to do about it. */
  error: string
}

export interface Account {
  state: StoreApi<AccountState>
  load(): Promise<void>
  showSignIn(shown: boolean): void
  openSignInPage(): Promise<void>
  enterCode(code: string): Promise<void>
  signOut(): Promise<void>
  close(): void
}

type Needed =
  | 'getConfig'
  | 'openNuvroLogin'
  | 'exchangeNuvroCode'
  | 'consumeNuvroAuthCode'
  | 'onNuvroAuthCode'
  | 'onNuvroAuthRejected'
  | 'logoutNuvro'

const LINK_FAILED = 'That sign-in link did not work. Try again.'
const CODE_FAILED = 'That sign-in code did not work. Try again.'
const PAGE_FAILED = 'Your browser could not be opened. Try again.'

export function createAccount(bridge: Pick<Bridge, Needed>): Account {
  const state = createStore<AccountState>(() => ({ isSigningIn: false, isBusy: false, error: '' }))

  /** Each failure is told in the sign-in, whether the person has it before them or not. */
  async function work(task: () => Promise<string | undefined>, fallback: string): Promise<void> {
    state.setState({ isBusy: true, error: '' })
    const error = await task().catch(() => fallback)
    state.setState({ isBusy: false, ...(error && { error, isSigningIn: true }) })
  }

  const enterCode = (code: string) =>
    work(async () => {
      const answer = await bridge.exchangeNuvroCode(code)
      if (!answer.ok) return answer.error || CODE_FAILED
      state.setState({ config: answer.config, isSigningIn: false })
      return undefined
    }, CODE_FAILED)

  const unsubscribe = [
    bridge.onNuvroAuthCode(({ code }) => {
      if (code) void enterCode(code)
    }),
    bridge.onNuvroAuthRejected(() => state.setState({ error: LINK_FAILED, isSigningIn: true })),
  ]

  return {
    state,
    async load() {
      const config = await bridge.getConfig()
      // A sign-in that has begun meanwhile knows better.
      if (!state.getState().isBusy) state.setState({ config })
      // The link may have started the application.
      const code = await bridge.consumeNuvroAuthCode()
      if (code) await enterCode(code)
    },
    showSignIn: isSigningIn => state.setState({ isSigningIn, error: '' }),
    openSignInPage: () =>
      work(async () => ((await bridge.openNuvroLogin()) ? undefined : PAGE_FAILED), PAGE_FAILED),
    enterCode,
    async signOut() {
      state.setState({ config: await bridge.logoutNuvro() })
    },
    close() {
      for (const stop of unsubscribe) stop()
    },
  }
}
