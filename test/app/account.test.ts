import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { failures } from '../fakes/backend/answers'
import { signInCode } from '../fakes/backend/routes/account'
import { startFakeBackend } from '../fakes/backend/server'
import { signInOf } from '../fakes/backend/tokens'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { fakeCodex } from '../fakes/codex/fakeCodex'
import { fakeDesktop } from '../fakes/desktop'
import { startSecureWeb } from '../fakes/secureWeb'
import { launchForTest, startApplication } from '../support/application'
import { person, vineyard } from '../support/person'
import { temporaryFolder } from '../support/temporaryFolder'

/** The application beside a backend, in the home folder of somebody who may have signed in before. */
async function startWithBackend(signIn?: object, more: Record<string, string> = {}) {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  const credentials = join(home, '.nuvro/credentials.json')
  if (signIn) {
    mkdirSync(join(home, '.nuvro'))
    writeFileSync(credentials, JSON.stringify(signIn))
  }
  const desktop = fakeDesktop()
  const env = { TARQUEN_BACKEND_URL: backend.url, TARQUEN_APP_URL: backend.url, ...desktop.env, ...more }
  const app = await startApplication({ home, env: { ...fakeClaude().env, ...fakeCodex().env, ...env } })
  const requestsTo = (path: string) => backend.requests.filter(({ route }) => route.endsWith(path))
  return { ...app, backend, credentials, desktop, requestsTo }
}

test('a person signs in through their browser, and out again', async () => {
  const { inPage, home, backend, credentials, desktop } = await startWithBackend()
  const { cloud } = await inPage(tarquen => tarquen.getNuvroReadiness())
  expect(cloud.reason).toBe('needs Nuvro login')
  expect(backend.requests).toEqual([])

  expect(await inPage(tarquen => tarquen.openNuvroLogin())).toBe(true)
  const [page = ''] = desktop.opened()
  const state = /^.+\/auth\/cli\?source=desktop&state=([\w-]{43})$/.exec(page)![1]!
  const isSignedIn = () => inPage(async tarquen => (await tarquen.getConfig()).signedIn)

  // The browser starts the application with the link; that copy hands it over and leaves.
  const openLink = (link: string) => launchForTest({ home, args: [link] }).exited
  const rejected = inPage(tarquen => new Promise(heard => tarquen.onNuvroAuthRejected(() => heard(true))))
  await openLink(`nuvro://auth?code=${signInCode(state)}`)
  expect(await rejected).toBe(true)
  const pasted = await inPage(tarquen => tarquen.exchangeNuvroCode('x'))
  expect(pasted).toEqual({ ok: false, error: 'Paste the full sign-in code.' })
  expect(await isSignedIn()).toBe(false)
  await openLink(`nuvro://auth?code=${signInCode(state)}&state=${state}`)
  await expect.poll(isSignedIn).toBe(true)
  expect(existsSync(credentials)).toBe(true)

  expect(await inPage(tarquen => tarquen.logoutNuvro())).toMatchObject({ signedIn: false, userId: '' })
  expect(await isSignedIn()).toBe(false)
  expect(existsSync(credentials)).toBe(false)
})

test('the link finds a window that can use it, whichever others are open', async () => {
  const shop = await startSecureWeb((_, response) => void response.end('<title>Shop</title>'))
  const { inPage, pages, home, desktop } = await startWithBackend(undefined, shop)
  expect(await inPage(tarquen => tarquen.macBrowserJobsOpenSignIn())).toEqual({ ok: true })
  await inPage(tarquen => tarquen.newWindow())
  await expect.poll(pages).toHaveLength(2)
  const [first, second] = pages()
  expect(await second!.evaluate('tarquen.openNuvroLogin()')).toBe(true)
  await first!.close()
  await expect.poll(pages).toHaveLength(1)
  const state = new URL(desktop.opened()[0]!).searchParams.get('state')!
  const told = second!.evaluate('new Promise(hear => tarquen.onNuvroAuthCode(({ code }) => hear(code)))')
  await launchForTest({ home, args: [`nuvro://auth?code=${signInCode(state)}&state=${state}`] }).exited
  expect(await told).toBe(signInCode(state))
})

test('a sign-in that lapses is renewed before a window hears of it, and once for all windows', async () => {
  const signIn = { ...signInOf('ann', { expiresInS: 30 }), theme: 'dark' }
  const app = await startWithBackend(signIn)
  const { inPage, backend, credentials, requestsTo } = app
  const config = await inPage(tarquen => tarquen.getConfig())
  expect(config).toMatchObject({ signedIn: true, userId: 'ann', cli: { claude: { ok: true } } })
  expect(config).not.toHaveProperty('authToken')
  const { refresh_token } = signIn
  expect(requestsTo('/auth/refresh')).toMatchObject([{ body: { refresh_token } }])
  expect(Object.keys(requestsTo('/auth/refresh')[0]!.body)).toHaveLength(1)
  await expect.poll(() => statSync(credentials).mode & 0o777).toBe(0o600)
  const saved = JSON.parse(readFileSync(credentials, 'utf8'))
  expect(saved).toMatchObject({ user_id: 'ann', theme: 'dark' })
  expect(JSON.stringify(config)).not.toContain(saved.token)

  await inPage(tarquen => tarquen.newWindow())
  await expect.poll(() => app.pages()).toHaveLength(2)
  const ask = () => Promise.all(app.pages().map(page => page.evaluate('tarquen.getCurrentOperator()')))
  const ann = expect.objectContaining({ ok: true, userId: 'ann', displayName: 'Ann' })
  expect([...(await ask()), ...(await ask())]).toEqual([ann, ann, ann, ann])
  expect(requestsTo('/profile/me')).toHaveLength(1)

  backend.next('GET /api/credits/balance', failures.expired)
  const { credits } = await inPage(tarquen => tarquen.getNuvroReadiness())
  expect(credits).toMatchObject({ known: true, balance: 120 })
  expect([requestsTo('/credits/balance').length, requestsTo('/auth/refresh').length]).toEqual([2, 2])

  const calls = () => app.telemetry('api_call').filter(({ route }) => route === '/api/credits/balance')
  await expect.poll(() => calls().map(({ status }) => status)).toEqual([401, 200])
})

test('all windows learn of a sign-in with the command-line tool, and none sends what is the last person’s', async () => {
  const env = { TARQUEN_FAKE_PICK_DIRECTORY: vineyard() }
  const { inPage, page, pages, credentials, requestsTo } = await startWithBackend(signInOf('ann'), env)
  await person(page).press('Add a folder')
  await person(page).composer.waitFor()
  await inPage(tarquen => tarquen.newWindow())
  await expect.poll(pages).toHaveLength(2)
  const allShow = (email: string) =>
    Promise.all(pages().map(page => page.getByRole('button', { name: email }).waitFor()))
  await allShow('ann@nuvro.example')
  const { accountOwner = '' } = await inPage(tarquen => tarquen.getConfig())

  writeFileSync(credentials, JSON.stringify(signInOf('bob')))
  await allShow('bob@nuvro.example')

  const sent = await inPage((tarquen, ann) => {
    // As if this page were too busy to have heard of it.
    tarquen.accountShown(ann)
    return tarquen.crmDeskSend({ leadId: 'noor', body: 'Hello', kind: 'first' })
  }, accountOwner)
  const error = 'The signed-in account changed.'
  expect(sent).toMatchObject({ ok: false, error })
  const turn = await inPage((tarquen, ann) => {
    tarquen.accountShown(ann)
    tarquen.startNuvro2Chat({ requestId: 'r1', threadId: 't1', model: 'nuvro:pro', message: 'Hello' })
    return new Promise(tarquen.onChatEvent)
  }, accountOwner)
  expect(turn).toMatchObject({ requestId: 'r1', threadId: 't1', type: 'error', error })
  for (const route of ['/desk/send', '/turn']) expect(requestsTo(route)).toEqual([])
})
