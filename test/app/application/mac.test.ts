import { join } from 'node:path'
import { expect, test } from 'vitest'
import { holderOf } from '../../../shell/browser/profile'
import { fakeDesktop } from '../../fakes/desktop'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { launchForTest, startApplication } from '../../support/application'
import { hostOf } from '../../support/connect'
import { openVineyard, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

const TAKES_TIME_TO_LEAVE = `addEventListener('pagehide', event => {
  globalThis.isLeaving = true
  event.waitUntil(new Promise(resolve => setTimeout(resolve, 4000)))
})`

test('on a Mac the sign-in asks for the code until links come back by themselves, and the menu bar’s Quit ends all', async () => {
  const mac = fakeMac()
  mac.answer('osacompile', { status: 1 })
  const { page, exited } = await openVineyard({ env: { ...mac.env, ...fakeDesktop().env } })
  const gate = page.getByRole('dialog', { name: 'Finish in your browser' })
  await person(page).press('Open profile menu')
  await page.getByRole('menuitem', { name: 'Sign in' }).click()
  await person(page).press('Continue in your browser')
  await gate.getByText('paste the code from its page here').waitFor()
  await takeScreenshots(page, 'mac-sign-in')
  mac.answer('osacompile')
  await gate.getByRole('button', { name: 'Open the sign-in page again' }).click()
  await gate.getByText('It brings you back here by itself.').waitFor()

  // "Quit" in the menu bar takes the window away and asks nobody.
  await hostOf(page).close()
  expect(await exited).toBe(0)
})

test('on a Mac a link goes to the person’s own browser, and the application outlives its windows, but not the browser', async () => {
  const desktop = fakeDesktop()
  const env = { ...fakeMac().env, ...desktop.env }
  const app = await startApplication({ env })
  expect(await app.page.evaluate('__NUVRO_MACHINE__')).toMatchObject({ platform: 'darwin', arch: 'arm64' })
  await app.inPage(tarquen => tarquen.openExternal('https://nuvro.example/', 'chrome'))
  expect(desktop.opened()).toEqual(['https://nuvro.example/'])

  await app.page.getByRole('button', { name: 'Add a folder' }).first().waitFor()
  // Without a listener, the test's own connection to the browser would let the window close.
  hostOf(app.page).on('dialog', () => {})
  await app.page.evaluate(TAKES_TIME_TO_LEAVE)
  const closed = app.page.waitForEvent('close')
  app.pressKey('alt+F4')
  // Started again while the window still shows, it must not count on that one.
  await expect.poll(() => app.page.evaluate('globalThis.isLeaving')).toBe(true)
  const second = launchForTest({ home: app.home, env })
  expect(await second.exited).toBe(0)
  await closed
  await expect.poll(app.windows).toHaveLength(1)
  process.kill(holderOf(join(app.home, '.config/Nuvro/Browser'))!, 'SIGTERM')
  expect(await app.exited).toBe(0)
})
