/** The two windows that show a site below a strip: private sign-in, and a job from the backend. */
import { execFileSync } from 'node:child_process'
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { delimiter, join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { fillScript } from '../../../src/lib/browser/passwords/fillSignInForm'
import { refuse } from '../../fakes/backend/answers'
import { handOut } from '../../fakes/backend/routes/browser'
import { startFakeBackend } from '../../fakes/backend/server'
import { startSecureWeb } from '../../fakes/secureWeb'
import { type Application, startApplication } from '../../support/application'
import { isHost } from '../../support/connect'
import { openVineyard, person, signedInHome } from '../../support/person'
import { openPrivateBus } from '../../support/privateBus'
import { temporaryFolder } from '../../support/temporaryFolder'

const patient = { timeout: 30_000 }
const story = { timeout: 240_000 }
const SEEDS = 'https://seeds.example'

/** The page of any window or view that shows these words. */
async function pageThatSays(app: Application, words: string, among = (_: Page) => true): Promise<Page> {
  let found: Page | undefined
  await expect
    .poll(async () => {
      for (const page of app.page.context().pages().filter(among))
        if (
          await page
            .getByText(words)
            .first()
            .isVisible()
            .catch(() => false)
        )
          found = page
      return found ? words : 'nothing'
    }, patient)
    .toBe(words)
  return found!
}

const hostsOf = (app: Application) => app.page.context().pages().filter(isHost)

/** The button may close its page before the click is over. */
async function answer(app: Application, words: string, button: string): Promise<void> {
  const page = await pageThatSays(app, words, page => page !== app.page && !page.url().startsWith('https:'))
  const closed = page.waitForEvent('close')
  await page
    .getByRole('button', { name: button })
    .click()
    .catch(() => {})
  await closed
}

const seedLibrary: RequestListener = async (request, response) => {
  const isAnn = (await text(request)) === 'user=ann&word=p%2C+%22w%22+'
  response.writeHead(200, { 'Content-Type': 'text/html', ...(isAnn && { 'Set-Cookie': 'member=ann' }) }).end(
    isAnn || request.headers.cookie
      ? '<title>Welcome</title>Welcome back'
      : `<title>done-1</title><h1>Members</h1>
          <form method="post"><input name="user"> <input name="word" type="password"> <button>Enter</button></form>`,
  )
}

test.runIf(process.platform === 'linux')(
  'passwords are imported into the keyring, and sign a tab in',
  story,
  async () => {
    const folder = temporaryFolder()
    const desktop = await openPrivateBus(folder)
    onTestFinished(desktop.close)
    const csv = join(folder, 'passwords.csv')
    writeFileSync(csv, `url,username,password\n${SEEDS}/login,ann,"p, ""w"" "\nhttp://old.example,ann,x\n`)
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${csv}'\n`, { mode: 0o755 })
    const bus = { DBUS_SESSION_BUS_ADDRESS: desktop.address }
    const app = await openVineyard({
      env: { ...(await startSecureWeb(seedLibrary)), ...bus, PATH: folder + delimiter + process.env.PATH },
    })
    const pressInFocus = async (name: string) => {
      // Under Playwright every page believes that it has the focus, so none tells when it gets it back.
      await app.page.evaluate(`dispatchEvent(new Event('focus'))`)
      await person(app.page).press(name)
    }
    const importPasswords = async (button: string) => {
      await pressInFocus('Import passwords from Chrome')
      await answer(app, 'Import Chrome passwords', button)
    }

    await person(app.page).press('Browser')
    await importPasswords('Choose CSV…')
    await answer(app, 'Secure password storage is unavailable.', 'OK')
    desktop.startKeyring()
    await expect
      .poll(
        () =>
          execFileSync('secret-tool', ['search', 'any', 'thing'], {
            env: { ...process.env, ...bus },
            stdio: 'pipe',
          }),
        patient,
      )
      .toBeDefined()
    await importPasswords('Choose CSV…')
    await answer(app, 'Saved 1 account in Nuvro.', 'OK')
    const vault = join(app.home, '.config/Nuvro/browser-passwords.v1')
    expect(statSync(vault).mode & 0o777).toBe(0o600)
    const [sealed] = Object.values<string>(JSON.parse(readFileSync(vault, 'utf8')).sites)
    expect(String(Buffer.from(sealed!, 'base64'))).not.toContain('seeds')

    const address = app.page.getByRole('combobox', { name: 'Address' })
    await address.fill(`${SEEDS}/login`)
    await address.press('Enter')
    const tab = await pageThatSays(app, 'Members', page => page.url().startsWith(SEEDS))

    const NAME = '<input type="email">'
    const WORD = '<input type="password">'
    const forms: [markup: string, filled: string[] | false, password?: string][] = [
      [`<form>${NAME}${WORD}</form><input name="user">`, ['ann', 'word', '']],
      [`${NAME}<input type="password" hidden>`, ['ann', '']],
      [`<form>${WORD}<input type="hidden" name="action" value="in"></form>`, ['word', 'in']],
      [`${NAME}${WORD}${WORD}`, false],
      [`${NAME}<input type="password" autocomplete="new-password">`, false],
      [`<form action="https://other.example">${WORD}<input name="action"></form>`, false],
      [`${NAME}${WORD}`, false, 'two\nlines'],
    ]
    for (const [markup, filled, password = 'word'] of forms) {
      const outcome = `(document.body.innerHTML = ${JSON.stringify(markup)}),
      ${fillScript(SEEDS, 'ann', password)} && [...document.querySelectorAll('input')].map(input => input.value)`
      expect(await tab.evaluate(outcome), markup).toEqual(filled)
    }
    expect(await tab.evaluate(fillScript('https://other.example', 'ann', 'word'))).toBe(false)

    await pressInFocus('Use saved password')
    const strip = await pageThatSays(app, SEEDS, page => page.url().startsWith('data:'))
    const site = await pageThatSays(app, 'Members', page => page.url().startsWith(SEEDS))
    await site.waitForLoadState()
    expect(await site.evaluate('typeof tarquen')).toBe('undefined')
    await strip.getByRole('button', { name: 'Use saved password' }).click()
    await answer(app, `Use a saved account for ${SEEDS}?`, 'Choose account')
    // The menu's rows lie in a closed shadow root of the window's host.
    const menus = () => Promise.all(hostsOf(app).map(host => host.locator('html > div').count()))
    await expect.poll(menus, patient).toContain(1)
    for (const key of ['Down', 'Return']) app.pressKey(key)
    await expect.poll(() => site.locator('[type=password]').inputValue(), patient).not.toBe('')
    await site.getByRole('button', { name: 'Enter' }).click()
    await site.getByText('Welcome back').waitFor()
    await answer(app, 'Use saved password', 'Done')
    await tab.getByText('Welcome back').waitFor()

    await person(app.page).press('New browser tab')
    await importPasswords('Forget imported passwords…')
    await answer(app, 'Forget all passwords imported into Nuvro?', 'Forget passwords')
    await expect.poll(() => statSync(vault, { throwIfNoEntry: false }), patient).toBeUndefined()
  },
)

test('a job browses in sight and under the rules, until the person stops it', story, async () => {
  const asked: string[] = []
  const web = await startSecureWeb(({ url, headers }, response) => {
    asked.push(`${headers.host}${url}`)
    if (url === '/slow') return
    if (url === '/away') return response.writeHead(302, { Location: 'https://other.example/' }).end()
    response
      .writeHead(200, { 'Content-Type': 'text/html', ...(url === '/' && { 'Set-Cookie': 'member=ann' }) })
      .end(
        `<title>nuvro-stop-1</title><h1>Trowels for ${headers.cookie}</h1><button>Add to basket</button> <a href="/away">More</a>`,
      )
  })
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = signedInHome()
  const app = await startApplication({ home, env: { ...web, TARQUEN_BACKEND_URL: backend.url } })
  const { page } = app
  const BANNER = 'Nuvro is browsing amazon.com for your text'
  const open = (job: string, url: string) => handOut(job, 'browser_open', { url })
  const presences = () =>
    backend.requests.filter(({ route }) => route.endsWith('/presence')).map(({ body }) => body.enabled)

  await person(page).press('Settings')
  await page.getByRole('dialog').getByRole('button', { name: 'Computer' }).first().click()
  const toggle = page.getByRole('checkbox', { name: 'Browse from texts on this Mac' })
  backend.next('GET /api/desktop/browser/next', refuse(403, 'Not on the pilot'))
  await toggle.click()
  await page.getByText('Not available on your account yet').waitFor()
  await toggle.click()
  await toggle.click()

  await person(page).press('Sign in to Amazon')
  await pageThatSays(app, 'Trowels')
  expect(await open('a', 'amazon.com')).toMatchObject({ blocked: 'busy' })
  await answer(app, 'Sign in to Amazon here once.', 'Done')

  expect(await open('a', 'www.amazon.com/trowels')).toMatchObject({
    ok: true,
    text: expect.stringContaining('member=ann'),
  })
  await page.getByText('Browsing amazon.com').waitFor()
  await expect.poll(app.windows, patient).toContain(BANNER)
  expect(await handOut('a', 'browser_screenshot')).toMatchObject({
    image_b64: expect.stringMatching(/^iVBOR/),
  })
  expect(await open('a', 'other.example')).toMatchObject({ blocked: 'host_not_allowed' })
  expect(await handOut('a', 'browser_click', { ref: 1 })).toMatchObject({ blocked: 'needs_approval' })
  expect(await handOut('a', 'browser_click', { ref: 2 })).toMatchObject({ blocked: 'host_not_allowed' })
  expect(asked.filter(address => address.startsWith('other.example'))).toEqual([])

  const slow = open('a', 'www.amazon.com/slow')
  await expect.poll(() => asked, patient).toContain('www.amazon.com/slow')
  await answer(app, BANNER, 'Stop')
  expect(await slow).toMatchObject({ blocked: 'stopped' })

  // Closing the window is a stop too.
  expect(await open('b', 'www.amazon.com/trowels')).toMatchObject({ ok: true })
  const site = await pageThatSays(app, 'Trowels')
  await hostsOf(app).at(-1)!.close()
  await expect.poll(() => site.isClosed(), patient).toBe(true)
  await page.getByRole('button', { name: 'Sign in to Amazon' }).waitFor()
  expect(await handOut('b', 'browser_read')).toMatchObject({ blocked: 'stopped' })
  await expect
    .poll(() => app.telemetry('mac_browser_job_stop_pressed').map(({ via }) => via), patient)
    .toEqual(['banner', 'window_close'])

  await app.inPage(tarquen => tarquen.logoutNuvro())
  expect(presences()).toEqual([true, true, false])
})
