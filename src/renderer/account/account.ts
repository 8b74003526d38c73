/**
 * Who is signed in, and how a person does it: their browser opens the sign-in page, and what comes back is a code. A
 * link brings it here by itself, or the person pastes it.
 */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import type { TarquenConfig } from '../../types'
import { nextRequestId } from '../settings/requests'
import { isOnline, OFFLINE } from '../ui/connectivity'
import { machine } from '../ui/machine'
import {
  freshGate,
  INCOMPLETE_CODE,
  isSignInCode,
  normalizeSignInCode,
  type SignInGate,
  type SignInGateAction,
  signInErrorText,
  signInGateReducer,
} from './signInGate'

export interface AccountState {
  /** Absent until the main process has answered. */
  config?: TarquenConfig
  /** The sign-in is shown: because the person asked for it, or because a code has failed. */
  signIn?: 'asked' | 'unasked'
  gate: SignInGate
  isProfileOpen: boolean
  /** The sign-in page can bring its code here by itself. */
  takesLinks: boolean
}

type Needed =
  | 'getConfig'
  | 'openNuvroLogin'
  | 'receiveNuvroLinks'
  | 'exchangeNuvroCode'
  | 'consumeNuvroAuthCode'
  | 'onNuvroAuthCode'
  | 'onNuvroAuthRejected'
  | 'logoutNuvro'
  | 'openExternal'

export const isSignedIn = (config: TarquenConfig | undefined): boolean =>
  !!config?.signedIn && !config.signInExpired

export function createAccount(bridge: Pick<Bridge, Needed>) {
  const state = createStore<AccountState>(() => ({
    gate: freshGate,
    isProfileOpen: false,
    // A Mac has to be prepared for it.
    takesLinks: machine.platform !== 'darwin',
  }))
  const dispatch = (action: SignInGateAction) =>
    state.setState(({ gate }) => ({ gate: signInGateReducer(gate, action) }))
  /** Counts sign-ins and sign-outs: a reading of the configuration that began before one is out of date. */
  let changes = 0

  function noteConfig(config: TarquenConfig | undefined): void {
    changes++
    state.setState({ config, ...(isSignedIn(config) && { signIn: undefined, gate: freshGate }) })
  }

  /** Opens the sign-in if need be, to show the failure there. */
  function fail(error: string, id?: number): void {
    dispatch({ type: 'error', error, id })
    state.setState(({ signIn, gate }) => ({ signIn: signIn ?? (gate.error ? 'unasked' : undefined) }))
  }

  async function enterCode(text: string): Promise<void> {
    const code = normalizeSignInCode(text)
    if (!isSignInCode(code)) return fail(INCOMPLETE_CODE)
    const id = nextRequestId()
    dispatch({ type: 'exchangeStarted', id })
    try {
      const answer = await bridge.exchangeNuvroCode(code)
      if (answer.ok) noteConfig(answer.config)
      else fail(signInErrorText(answer.error), id)
    } catch (error) {
      fail(signInErrorText(error), id)
    }
    dispatch({ type: 'exchangeFinished', id })
  }

  bridge.onNuvroAuthCode(({ code }) => {
    if (code) void enterCode(code)
  })
  // Any web page can open a link of ours. It matters only to somebody who is signing in.
  bridge.onNuvroAuthRejected(() => {
    if (state.getState().signIn) fail('That sign-in link did not work. Try again.')
  })

  return {
    state,
    enterCode,
    typeCode: (code: string) => dispatch({ type: 'codeChanged', code }),
    showCode: () => dispatch({ type: 'showCode' }),
    showProfile: (isProfileOpen: boolean) => state.setState({ isProfileOpen }),

    async load(): Promise<void> {
      const before = changes
      const config = await bridge.getConfig()
      if (changes === before) {
        if (isSignedIn(config) === isSignedIn(state.getState().config)) state.setState({ config })
        else noteConfig(config)
      }
      // The link may have started the application.
      const code = await bridge.consumeNuvroAuthCode()
      if (code) await enterCode(code)
    },

    showSignIn(isShown: boolean): void {
      dispatch({ type: 'error', error: '' })
      state.setState({ signIn: isShown ? 'asked' : undefined })
    },

    async openSignInPage(): Promise<void> {
      if (!isOnline()) return fail(OFFLINE)
      const id = nextRequestId()
      dispatch({ type: 'openStarted', id })
      const tellLinks = (takesLinks: boolean) => state.setState({ takesLinks })
      bridge.receiveNuvroLinks().then(tellLinks, () => tellLinks(false))
      if (await bridge.openNuvroLogin().catch(() => false)) dispatch({ type: 'showCode', id })
      else fail('Your browser could not be opened. Try again.', id)
      dispatch({ type: 'openFinished', id })
    },

    signOut: async () => noteConfig(await bridge.logoutNuvro()),

    /** A page of the product's website, in the person's browser. */
    openWebsite(path: string): void {
      const { appUrl } = state.getState().config ?? {}
      // A browser that doesn't open is plain to see.
      if (appUrl) bridge.openExternal(new URL(path, appUrl).href).catch(() => {})
    },
  }
}
