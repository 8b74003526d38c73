import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { iconsFolder } from '../../../shell/browser/hostApp'
import { launchForTest, readTelemetry, startApplication } from '../../support/application'
import { hostOf } from '../../support/connect'
import { temporaryFolder } from '../../support/temporaryFolder'

test.each([
  ['hosted', {}],
  ['plain', { TARQUEN_PLAIN_WINDOWS: '1' }],
])('a %s window answers none of the browser’s own keys, and opens a second one', async (kind, env) => {
  const app = await startApplication({ env })
  await app.page.getByRole('button', { name: 'Add a folder' }).waitFor()
  const before = app.windows()
  const scale = await app.page.evaluate('devicePixelRatio')
  // Over a view the wheel can't be held back.
  if (kind === 'plain') {
    await app.page.evaluate(`addEventListener('wheel', () => { globalThis.turned = true })`)
    await expect
      .poll(() => {
        app.turnWheel('ctrl')
        return app.page.evaluate('globalThis.turned')
      })
      .toBe(true)
  }
  await app.page.evaluate(`globalThis.keys = []; addEventListener('keydown', ({ key }) => keys.push(key))`)
  for (const key of ['ctrl+shift+p', 'shift+Escape', 'F7', 'F5', 'ctrl+shift+w', 'ctrl+f', 'alt+Left', 'z'])
    app.pressKey(key)
  // A reload would have lost the list, and a dialog of the browser's would have taken the last key.
  await expect.poll(() => app.page.evaluate('keys.at(-1)')).toBe('z')
  await app.inPage(tarquen => tarquen.newWindow())
  await expect.poll(() => app.pages().length).toBe(2)
  await expect.poll(app.windows).toEqual([...before, ...before])
  expect(await app.page.evaluate('keys.at(-1)')).toBe('z')
  expect(await app.page.evaluate('devicePixelRatio')).toBe(scale)

  const launcher = join(app.home, '.local/share/applications')
  expect(
    existsSync(launcher) ? readdirSync(launcher).filter(name => name.startsWith('chrome-')) : [],
  ).toEqual([])
})

test('a reload that reaches the host leaves the window’s page as it is', async () => {
  const app = await startApplication()
  await app.page.evaluate('globalThis.kept = true')
  const host = hostOf(app.page)
  const browser = await host.context().newCDPSession(host)
  await browser.send('Page.enable')
  const stopped = new Promise(resolve => browser.once('Page.frameStoppedLoading', resolve))
  await browser.send('Page.reload').catch(() => {})
  await stopped
  expect(await app.page.evaluate('kept')).toBe(true)
})

test('the first window comes with the browser’s start, and without it where the host only seems installed', async () => {
  const home = temporaryFolder()
  const userData = join(home, 'data')
  mkdirSync(iconsFolder(join(userData, 'Browser')), { recursive: true })
  const options = { home, args: [`--user-data-dir=${userData}`] }
  // Its first browser gives way to a second, so there is none to connect to from the beginning.
  const misled = launchForTest(options)
  await expect
    .poll(() => readTelemetry(home).map(({ kind }) => kind), { timeout: 60_000 })
    .toContain('boot_complete')
  misled.process.kill()
  expect(await misled.exited).toBe(0)

  const app = await startApplication(options)
  expect(hostOf(app.page).url()).toContain('-started')
  await expect.poll(app.windows).toHaveLength(1)
})
