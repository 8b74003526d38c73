import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { refuse } from '../../../test/fakes/backend/answers'
import { signInCode } from '../../../test/fakes/backend/routes/account'
import { signInOf } from '../../../test/fakes/backend/tokens'
import { accountAtWork } from '../../../test/support/account'
import { noAccountNeighbours } from '../../../test/support/neighbours'

const NOT_PENDING = 'Start sign-in in Nuvro again. This login is missing, expired, or already used.'
const TEN_MINUTES = 600_000

/** The person has pressed "Sign in", and the page has opened in their browser. */
async function signingIn() {
  const work = await accountAtWork()
  const press = async () => {
    expect(await work.tarquen.openNuvroLogin()).toBe(true)
    const page = new URL(work.opened.at(-1)!)
    expect([page.pathname, page.searchParams.get('source')]).toEqual(['/auth/cli', 'desktop'])
    const state = page.searchParams.get('state')!
    return { state, code: signInCode(state), link: `nuvro://auth?code=${signInCode(state)}&state=${state}` }
  }
  const notices: string[] = []
  work.tarquen.onNuvroAuthCode(({ code }) => notices.push(code!))
  work.tarquen.onNuvroAuthRejected(() => notices.push('rejected'))
  return { ...work, press, notices, ...(await press()) }
}

test('a pasted code signs the person in, once', async () => {
  const { tarquen, code, state, readCredentials, backend, seen } = await signingIn()
  expect(state).toMatch(/^[\w-]{43}$/)
  const [first, second] = await Promise.all([
    tarquen.exchangeNuvroCode(` ${code}\n`),
    tarquen.exchangeNuvroCode(code),
  ])
  expect(first).toMatchObject({ ok: true, config: { signedIn: true, userId: 'ann' } })
  expect(first.config).not.toHaveProperty('authToken')
  expect(second).toEqual({ ok: false, error: NOT_PENDING })
  expect(backend.requests.map(({ body, token }) => [body, token])).toEqual([[{ code, state }, undefined]])
  expect(readCredentials()).toMatchObject({ user_id: 'ann', provider: 'nuvro' })
  expect(seen).toEqual([])
})

test('a code that cannot be used says why', async () => {
  const { tarquen, backend, clock, code, press } = await signingIn()
  const errorOf = async (typed: string) => (await tarquen.exchangeNuvroCode(typed)).error
  for (const typed of ['x', 'a'.repeat(19), `${'a'.repeat(20)}+`]) {
    expect(await errorOf(typed)).toBe('Paste the full sign-in code.')
  }
  clock.ahead = TEN_MINUTES
  expect(await errorOf(code)).toBe(NOT_PENDING)

  await press()
  backend.next('POST /api/auth/cli/exchange', refuse(400, 'This code is used up.'))
  expect(await errorOf(code)).toBe('This code is used up.')
  await press()
  backend.next('POST /api/auth/cli/exchange', { email: 'ann@nuvro.example' })
  expect(await errorOf(code)).toBe('Nuvro did not return an access token')
  expect(await tarquen.getConfig()).toMatchObject({ signedIn: false })
})

test('the link from the browser brings the window forward with its code', async () => {
  const { tarquen, handleNuvroAuthUrl, openWindow, seen, link, code, notices, telemetry } = await signingIn()
  openWindow()
  openWindow()
  handleNuvroAuthUrl(link)
  expect(seen).toEqual(['restored', 'shown', 'focused'])
  expect(notices).toEqual([code])
  expect(telemetry).toEqual([{ kind: 'auth_deep_link', ok: true }])
  expect(await tarquen.exchangeNuvroCode(notices[0]!)).toMatchObject({ ok: true })
  handleNuvroAuthUrl(link)
  // Either may be the one that shows the sign-in.
  expect(notices).toEqual([code, 'rejected', 'rejected'])
})

test('a link that comes before any window waits for one, and is handed out once', async () => {
  const { tarquen, handleNuvroAuthUrl, link, code } = await signingIn()
  expect(await tarquen.consumeNuvroAuthCode()).toBe(null)
  handleNuvroAuthUrl(link)
  expect(await tarquen.consumeNuvroAuthCode()).toBe(code)
  expect(await tarquen.consumeNuvroAuthCode()).toBe(null)
  expect(await tarquen.exchangeNuvroCode(code)).toMatchObject({ ok: true })
})

test('links of other sign-ins are rejected, and what is no sign-in link is ignored', async () => {
  const { handleNuvroAuthUrl, openWindow, press, notices, link, code, state } = await signingIn()
  openWindow()
  for (const other of [
    'https://auth/?code=12345678901234567890',
    'no link',
    `${link}#top`,
    `${link}&code=${code}`,
    `${link}x`,
    link.replace('//auth', '//ann@auth'),
    link.replace('//auth', '//auth/other'),
    `nuvro://auth?state=${state}`,
    `${link}&more=${'x'.repeat(2048)}`,
  ]) {
    handleNuvroAuthUrl(other)
  }
  expect(notices).toEqual([])
  handleNuvroAuthUrl(`nuvro://auth/cli/?code=${code}`)
  handleNuvroAuthUrl(link.replace(`state=${state}`, `state=${'x'.repeat(43)}`))
  await press()
  handleNuvroAuthUrl(link)
  expect(notices).toEqual(['rejected', 'rejected', 'rejected'])
})

test('signing out ends the sign-in on this computer, after everything that still needs it', async () => {
  const steps: string[] = []
  const work = await accountAtWork({
    neighbours: {
      ...noAccountNeighbours,
      google: {
        beginChange() {
          steps.push('Google held back')
          return () => steps.push('Google free')
        },
      },
      browser: {
        ...noAccountNeighbours.browser,
        async stopMacBrowserJobs() {
          steps.push(`jobs stopped, file ${existsSync(work.credentialsPath)}`)
          throw new Error('offline')
        },
        closeAccountPindrellTabs: () => steps.push('tabs closed'),
      },
      ambient: { endListening: () => steps.push('microphone off') },
    },
  })
  work.writeCredentials(signInOf('ann'))
  await work.tarquen.getConfig()
  expect(await work.tarquen.logoutNuvro()).toMatchObject({ signedIn: false, accountSession: '', userId: '' })
  expect(existsSync(work.credentialsPath)).toBe(false)
  expect(steps.splice(0)).toEqual([
    'Google held back',
    'jobs stopped, file true',
    'microphone off',
    'tabs closed',
    'Google free',
  ])
  expect(work.backend.requests).toEqual([])

  // Listening that began without an account goes on after the sign-in.
  await work.account.saveNuvroCreds(signInOf('ann'))
  await work.tarquen.getConfig()
  expect(steps).toContain('tabs closed')
  expect(steps).not.toContain('microphone off')
})

test('links open outside only when they are links of the web or of mail', async () => {
  const { tarquen, opened } = await accountAtWork()
  const open = (url: string) => tarquen.openExternal(url, 'chrome')
  expect(await open('HTTPS://Nuvro.example')).toBe(true)
  expect(await open('mailto:ann@nuvro.example')).toBe(true)
  expect(opened).toEqual(['https://nuvro.example/', 'mailto:ann@nuvro.example'])
  for (const refused of ['file:///etc/passwd', 'https://nuvro.example/a b', 'nuvro.example', '']) {
    expect(await open(refused)).toBe(false)
  }
  expect(opened).toHaveLength(2)
})
