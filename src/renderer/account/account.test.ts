import { expect, test } from 'vitest'
import type { TarquenConfig } from '../../types'
import { createAccount } from './account'

const signedOut = { signedIn: false } as TarquenConfig
const signedIn = { signedIn: true, userEmail: 'ann@nuvro.example' } as TarquenConfig

/** The main process, which knows one good code. */
function account({ waitingCode = null as string | null } = {}) {
  let sendCode = (_: { code?: string }) => {}
  let rejectLink = () => {}
  const created = createAccount({
    getConfig: async () => signedOut,
    openNuvroLogin: async () => false,
    exchangeNuvroCode: async code =>
      code === 'good' ? { ok: true, config: signedIn } : { ok: false, error: 'Sign-in failed.' },
    consumeNuvroAuthCode: async () => waitingCode,
    logoutNuvro: async () => signedOut,
    onNuvroAuthCode(listen) {
      sendCode = listen
      return () => {}
    },
    onNuvroAuthRejected(listen) {
      rejectLink = listen
      return () => {}
    },
  })
  return {
    ...created,
    sendCode: (code: string) => sendCode({ code }),
    rejectLink: () => rejectLink(),
    told: () => {
      const { config, isSigningIn, error } = created.state.getState()
      return { email: config?.userEmail, isSigningIn, error }
    },
  }
}

const ann = { email: 'ann@nuvro.example', isSigningIn: false, error: '' }

test('a link signs the person in, whether the window was there or not', async () => {
  const open = account()
  open.showSignIn(true)
  open.sendCode('good')
  await expect.poll(open.told).toEqual(ann)

  const started = account({ waitingCode: 'good' })
  await started.load()
  expect(started.told()).toEqual(ann)
})

test('what goes wrong is told where the person can try again', async () => {
  const { enterCode, openSignInPage, rejectLink, told } = account()
  const says = (error: string) => expect(told()).toMatchObject({ isSigningIn: true, error })
  rejectLink()
  says('That sign-in link did not work. Try again.')
  await enterCode('bad')
  says('Sign-in failed.')
  await openSignInPage()
  says('Your browser could not be opened. Try again.')
})
