import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startFakeSite } from '../../fakes/site'
import { type Application, startApplication } from '../../support/application'
import { hostOf } from '../../support/connect'
import { openVineyard, person } from '../../support/person'

const patient = { timeout: 30_000 }

function browsing(app: Application) {
  const { page } = app
  const pane = page.getByRole('region', { name: 'Browser pane' })
  const tabs = pane.getByRole('navigation', { name: 'Browser tabs' })
  const address = pane.getByRole('combobox', { name: 'Address' })
  const pageAt = (url: string) =>
    page
      .context()
      .pages()
      .find(other => other.url() === url)
  return {
    pane,
    tabs,
    address,
    shows: (name: string) => tabs.getByRole('button', { name, exact: true, pressed: true }).waitFor(),
    async go(text: string) {
      await address.fill(text)
      await address.press('Enter')
    },
    async webPage(url: string) {
      await expect.poll(() => pageAt(url), patient).toBeDefined()
      return pageAt(url)!
    },
    /** Beside the window's own page. */
    viewsInSight: (count: number) =>
      expect.poll(() => hostOf(page).locator('.view.shown').count(), patient).toBe(count + 1),
  }
}

test('a person browses beside the chat, and finds the tabs again after a restart', async () => {
  const site = await startFakeSite()
  onTestFinished(site.close)
  const app = await openVineyard({})
  const { page, home } = app
  const { press } = person(page)
  const { pane, tabs, address, shows, go, webPage, viewsInSight } = browsing(app)
  /** Told by a real key, since a page that is driven always believes that it has the focus. */
  async function hasKeyboard(path: string) {
    const web = await webPage(site.url + path)
    await web.evaluate('heard = false, onkeydown = () => { heard = true }')
    const hearsKey = () => {
      app.pressKey('shift')
      return web.evaluate('heard')
    }
    await expect.poll(hearsKey, patient).toBe(true)
  }
  const chromeFile = join(home, '.config/google-chrome/Default/Bookmarks')
  for (const folder of [dirname(chromeFile), join(home, 'Downloads')]) mkdirSync(folder, { recursive: true })
  const children = [{ type: 'url', name: 'Beans to try', url: `${site.url}/beans` }]
  writeFileSync(chromeFile, JSON.stringify({ roots: { bookmark_bar: { children } } }))

  await press('Browser')
  await pane.getByRole('region', { name: 'Bookmarks' }).getByText('Beans to try').waitFor()
  await go('~/x')
  await pane.getByText("Can't open a file path here. Open it from Files instead.").waitFor()
  await go(site.url.replace('http://', ''))
  await shows('Seed library')
  await viewsInSight(1)
  const library = await webPage(`${site.url}/`)
  const area = (await pane.locator('.browser-page').boundingBox())!
  await expect.poll(() => library.evaluate('innerWidth'), patient).toBe(Math.round(area.width))
  expect(await library.evaluate('typeof tarquen')).toBe('undefined')

  // The page has the keyboard, and the browser's keys still work.
  await hasKeyboard('/')
  for (const key of ['ctrl+f', ...'seeds']) app.pressKey(key)
  await pane.getByText('1 of 2').waitFor()
  app.pressKey('Return')
  await pane.getByText('2 of 2').waitFor()
  app.pressKey('Escape')
  await pane.getByRole('search').waitFor({ state: 'detached' })
  await hasKeyboard('/')
  app.pressKey('ctrl+equal')
  await pane.getByRole('button', { name: '110%' }).waitFor()

  // Nothing of the application is hidden under the page.
  await press('Browser menu')
  await viewsInSight(0)
  await page.keyboard.press('Escape')
  await viewsInSight(1)
  await page.keyboard.press('Control+k')
  await viewsInSight(0)
  await page.keyboard.press('Escape')
  await viewsInSight(1)
  await pane.getByRole('button', { name: '110%' }).click()

  // Its question comes where the page was clicked a moment ago, so that its buttons aren't there for the next click.
  const question = pane.getByText('wants to know your location')
  await page.evaluate(`new MutationObserver((_, observer) => {
    const allow = document.querySelector('.browser-bar button:last-child')
    if (!allow) return
    const { x, y, width, height } = allow.getBoundingClientRect()
    globalThis.isHit = document.elementFromPoint(x + width / 2, y + height / 2) === allow
    observer.disconnect()
  }).observe(document.body, { childList: true, subtree: true })`)
  await library.getByRole('button', { name: 'Find a branch near me' }).click()
  await question.waitFor()
  expect(await page.evaluate('isHit')).toBe(false)
  await press('New browser tab')
  await question.waitFor({ state: 'detached' })
  await press('Close New tab')
  await press('Deny')
  await library.getByText('Not allowed').waitFor()

  await library.getByRole('link', { name: 'Download the catalogue' }).click()
  await (await app.otherWindow('Save')).getByRole('button', { name: 'Save' }).click()
  await press('Downloads')
  await page.getByText('Saved in Downloads').waitFor()
  expect(readFileSync(join(home, 'Downloads/catalogue.csv'), 'utf8')).toContain('Kale,12')
  await page.keyboard.press('Escape')
  await viewsInSight(1)

  // The window in which somebody signs in answers its opener and closes itself. Clicks and keys follow each other.
  await press('New browser tab')
  await go(`${site.url}/club`)
  await (await webPage(`${site.url}/club`)).getByRole('button', { name: 'Sign in' }).click()
  await shows('Badge')
  await viewsInSight(1)
  const clickPage = () => app.clickMouse(area.x + area.width / 2, area.y + area.height / 2)
  clickPage()
  await shows('Hello Ada')
  for (const word of ['kale', 'bean']) {
    await hasKeyboard('/club')
    app.pressKey('ctrl+l')
    await pane.locator('[aria-label="Address"]:focus').waitFor()
    for (const key of word) app.pressKey(key)
    await expect.poll(() => address.inputValue(), patient).toBe(word)
    app.pressKey('Escape')
    await viewsInSight(1)
    clickPage()
  }
  await hasKeyboard('/club')
  app.pressKey('ctrl+w')
  await shows('Seed library')

  await library.getByRole('link', { name: 'Kale, in a new tab' }).click()
  await shows('Kale')
  await press('New browser tab')
  await shows('New tab')
  await viewsInSight(0)
  await go('127.0.0.1:1')
  await pane.getByText('Couldn’t load 127.0.0.1:1').waitFor()
  await pane.getByRole('button', { name: 'Reload', exact: true }).click()
  await pane.locator(':scope:focus-within').getByText('Couldn’t load').waitFor()
  await address.fill('beans')
  await address.press('ArrowDown')
  await address.press('Enter')
  await shows('Broad beans')
  await tabs.getByRole('button', { name: 'Kale', exact: true }).click()
  await shows('Kale')
  await hasKeyboard('/kale')
  app.pressKey('ctrl+w')
  await shows('Broad beans')
  await hasKeyboard('/beans')

  // Whoever types at once has every letter in the new tab, although the main process is busy: in a page, and in the pane.
  const newTabs = tabs.getByRole('button', { name: 'New tab', exact: true })
  for (const [before, text] of ['kale', 'beans'].entries()) {
    app.process.kill('SIGSTOP')
    for (const key of ['ctrl+t', ...text]) app.pressKey(key)
    app.process.kill('SIGCONT')
    await expect.poll(() => newTabs.count(), patient).toBe(before + 1)
    await expect.poll(() => address.inputValue(), patient).toBe(text)
  }
  for (const left of [1, 0]) {
    app.pressKey('ctrl+w')
    await expect.poll(() => newTabs.count(), patient).toBe(left)
  }
  app.pressKey('ctrl+shift+t')
  await shows('Kale')

  await app.quit()
  const again = await startApplication({ home })
  const restored = browsing(again)
  await again.page.getByRole('textbox', { name: 'Message' }).waitFor()
  await again.page.keyboard.press('Control+l')
  await restored.shows('Kale')
  await expect
    .poll(() => restored.tabs.locator('[aria-pressed]').allInnerTexts(), patient)
    .toEqual(['Seed library', 'Kale', 'Broad beans'])
})
