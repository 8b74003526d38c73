import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { sharedApplication } from '../support/application'
import { hostOf } from '../support/connect'

/** What a page's document element says about the look. */
const shown = (page: Page) =>
  page.evaluate(`({
    theme: document.documentElement.dataset.theme,
    accent: getComputedStyle(document.documentElement).getPropertyValue('--accent'),
    inline: [...document.documentElement.style].filter(name => name.startsWith('--')).length,
  })`)

async function openPlain() {
  const app = await sharedApplication()
  const file = join(app.home, '.tarquen/interface.json')
  onTestFinished(() => rmSync(file, { force: true }))
  await app.page.emulateMedia({ colorScheme: 'light' })
  return { ...app, file }
}

test('all windows follow the look file, and get their own look back', async () => {
  const { file, ...app } = await openPlain()
  await app.inPage(tarquen => tarquen.newWindow())
  await expect.poll(() => app.pages().length).toBe(2)
  const [first, second] = app.pages() as [Page, Page]
  const before = await shown(first)
  expect(before).toMatchObject({ theme: 'light', inline: 0 })

  writeFileSync(file, '{"base":"coffee","colors":{"accent":"#000000","gold":"#ffdd88"}}')
  await expect.poll(() => shown(first)).toMatchObject({ theme: 'dark' })
  await expect.poll(() => shown(second)).toMatchObject({ theme: 'dark' })
  expect(await app.inPage(async tarquen => (await tarquen.interfaceGet()).rejected)).toEqual([
    { path: 'colors.accent', reason: 'Contrast 1.12:1; accent on background needs 3:1' },
  ])

  rmSync(file)
  await expect.poll(() => shown(first)).toEqual(before)
  await app.inPage(tarquen => tarquen.interfaceReset({ to: 'previous' }))
  await expect.poll(() => shown(first)).toMatchObject({ theme: 'dark' })
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    base: 'coffee',
    colors: { gold: '#ffdd88' },
  })
})

test('a look without a theme has an accent for light and one for dark', async () => {
  const app = await openPlain()
  await app.inPage(tarquen => tarquen.interfaceSet({ colors: { accent: '#000000' } }))
  await expect.poll(() => shown(app.page)).toMatchObject({ theme: 'light', accent: '#000000' })
  // As it is drawn before the page's script has run.
  const ground = await app.page.evaluate(`{
    const page = document.documentElement
    delete page.dataset.theme
    page.style.colorScheme = ''
    getComputedStyle(document.body).backgroundColor
  }`)
  expect(ground).toBe('rgb(255, 252, 247)')
  await app.page.emulateMedia({ colorScheme: 'dark' })
  await expect.poll(() => shown(app.page)).toMatchObject({ theme: 'dark', accent: '#616161' })

  await app.page.reload()
  await expect.poll(() => shown(app.page)).toMatchObject({ theme: 'dark', accent: '#616161' })
})

test('the title bar and the menus turn dark with the page', async () => {
  const { page, inPage } = await openPlain()
  const ground = () => hostOf(page).evaluate('getComputedStyle(document.documentElement).backgroundColor')
  await expect.poll(ground).toBe('rgb(255, 252, 247)')
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect.poll(ground).toBe('rgb(11, 11, 13)')
  await page.emulateMedia({ colorScheme: 'light' })
  await inPage(tarquen => tarquen.interfaceSet({ base: 'coffee' }))
  await expect.poll(ground).toBe('rgb(11, 11, 13)')

  // The person's own theme, which is light, doesn't flash up while the page loads.
  await hostOf(page).evaluate(`{
    const titleBar = document.querySelector('[name=theme-color]')
    globalThis.grounds = new Set()
    new MutationObserver(() => grounds.add(titleBar.content)).observe(titleBar, { attributes: true })
  }`)
  await page.reload()
  await expect.poll(() => hostOf(page).evaluate('[...grounds]')).toEqual(['rgb(11, 11, 13)'])
})
