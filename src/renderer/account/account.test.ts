import { expect, test } from 'vitest'
import type { TarquenConfig } from '../../types'
import { createAccount } from './account'

const signedOut = { signedIn: false } as TarquenConfig
const signedIn = { signedIn: true, userEmail: 'ann@nuvro.example' } as TarquenConfig
const good = 'good-code-good-code-good'

/** The main process, which knows one good code. */
function account({ waitingCode = null as string | null, refusal = '' } = {}) {
  let sendCode = (_: { code?: string }) => {}
  let rejectLink = () => {}
  const created = createAccount({
    getConfig: async () => signedOut,
    openNuvroLogin: async () => false,
    receiveNuvroLinks: async () => true,
    openExternal: async () => true,
    exchangeNuvroCode: async code =>
      code === good ? { ok: true, config: signedIn } : { ok: false, error: refusal },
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
    shown: () => {
      const { config, signIn, gate } = created.state.getState()
      return { email: config?.userEmail, signIn, error: gate.error }
    },
  }
}

const ann = { email: 'ann@nuvro.example', signIn: undefined, error: '' }

test('a link signs the person in, whether the window was there or not', async () => {
  const open = account()
  open.showSignIn(true)
  open.sendCode(good)
  await expect.poll(open.shown).toEqual(ann)

  const started = account({ waitingCode: good })
  await started.load()
  expect(started.shown()).toEqual(ann)
})

test('what goes wrong is told where the person can try again', async () => {
  const { enterCode, openSignInPage, rejectLink, showSignIn, shown } = account()
  rejectLink()
  expect(shown()).toEqual({ email: undefined, signIn: undefined, error: '' })
  showSignIn(true)
  rejectLink()
  expect(shown().error).toBe('That sign-in link did not work. Try again.')
  await openSignInPage()
  expect(shown().error).toBe('Your browser could not be opened. Try again.')
  await enterCode(good)
  rejectLink()
  expect(shown()).toEqual(ann)
})

const other = 'x'.repeat(20)
test.each([
  ['x'.repeat(19), '', 'Paste the full code from your browser.'],
  [`${other}+`, '', 'Paste the full code from your browser.'],
  [other, 'Login is missing, expired, or already used.', 'This sign-in expired. Sign in again.'],
  [other, 'connect ECONNREFUSED', 'Could not reach Nuvro. Check your connection and try again.'],
  [other, 'A TypeError happened', 'That sign-in code did not work. Try again.'],
  [other, 'HTTP 500', 'That sign-in code did not work. Try again.'],
  [other, `A${'a'.repeat(160)}`, 'That sign-in code did not work. Try again.'],
  [other, 'This account is closed.', 'This account is closed.'],
])('the code %s, refused with "%s"', async (code, refusal, sentence) => {
  const { enterCode, shown } = account({ refusal })
  await enterCode(code)
  expect(shown().error).toBe(sentence)
})
