/** Goes through the whole window as somebody finds it who hears the screen, or sees little of it. */
import axe, { type AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { asCloud } from '../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../fakes/backend/server'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { fakeCodex } from '../fakes/codex/fakeCodex'
import { layDemoHome } from '../fakes/demo/home'
import { fakeNuvro } from '../fakes/nuvro/fakeNuvro'
import { startApplication } from '../support/application'
import { showAllSurfaces } from '../support/surfaces'
import { temporaryFolder } from '../support/temporaryFolder'

/** These lead to a view, and the board is a page of somebody else. */
const ELSEWHERE = ['calendar', 'crm', 'inbox', 'pindrell']

test('no view, dialog or app shuts out who hears the screen or sees little of it', async () => {
  const page = await demoWindow()
  const press = (name: string) => page.getByRole('button', { name }).first().click()
  const faults: string[] = []
  /** What stands around every view is looked at once. */
  let known: string[] = []
  async function look(place: string, open: () => Promise<unknown>) {
    await open()
    faults.push(...(await graveFaults(page, known)).map(fault => `${place}: ${fault}`))
    known = ['.frame-top-bar', '.frame-sidebar']
  }

  const menu = page.locator('[data-surface-switcher-menu]')
  async function show(view: string) {
    await press('Views')
    await menu.getByText(view, { exact: true }).click()
  }
  await look('Views', () => press('Views'))
  const views = await menu.getByRole('button').allTextContents()
  await page.keyboard.press('Escape')
  for (const view of views) await look(view, () => show(view))
  await show('Calendar')
  await look('event', () => page.locator('[data-calendar-block]:has(time:visible)').first().click())

  await show('Apps')
  const cards = page.locator('[data-app-card]')
  const apps = await cards.evaluateAll(cards => cards.map(card => card.getAttribute('data-app-card')!))
  for (const app of apps.filter(app => !ELSEWHERE.includes(app))) {
    await look(app, () => page.locator(`[data-app-card="${app}"]`).click())
    await page.locator('[data-apps-launcher]').click()
  }

  await show('Team chat')
  const dialogs: [name: string, open: () => Promise<unknown>][] = [
    ['palette', () => page.keyboard.press('Control+k')],
    ['documents', () => page.keyboard.press('Control+p')],
    ['projects', () => press('Switch project')],
    ['notices', () => press('Notifications')],
    ['new teammate', () => press('New teammate')],
  ]
  for (const [name, open] of dialogs) {
    await look(name, open)
    await page.keyboard.press('Escape')
  }
  await page.keyboard.press('Control+,')
  const sections = page.getByRole('navigation', { name: 'Sections' }).getByRole('button')
  for (const section of await sections.all())
    await look(`settings, ${await section.textContent()}`, () => section.click())
  await page.keyboard.press('Escape')

  await look('dashboard', () => page.locator('[aria-label^="Ada: "]').click())
  await look('terminal', () => press('Terminal'))
  await press('Hide terminal')
  await look('intelligence', () => press('Open Nuvro Intelligence'))
  await look('Commander', () => press('Commander'))
  await show('Inbox')
  await look('mail', () => page.locator('[data-inbox-row]').nth(1).click())
  await look('new mail', () => press('Compose'))
  await show('CRM')
  await look('contact', () => page.getByRole('row').nth(2).click())
  expect(faults).toEqual([])
})

async function demoWindow(): Promise<Page> {
  const home = temporaryFolder()
  layDemoHome(home)
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const { page } = await startApplication({
    home,
    env: {
      ...fakeClaude().env,
      ...fakeCodex().env,
      ...fakeNuvro().env,
      TARQUEN_BACKEND_URL: asCloud(backend.url),
      TARQUEN_WORKSPACE_FOLDER: home,
      SHELL: '/bin/sh',
    },
  })
  await showAllSurfaces(page)
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
  await page.evaluate(axe.source)
  // Halfway through a change, a colour is no colour.
  await page.addStyleTag({ content: '* { transition: none !important; animation: none !important }' })
  return page
}

/** All rules in the light look. In the dark one only the colours are others. */
async function graveFaults(page: Page, known: string[]): Promise<string[]> {
  await page.waitForTimeout(300)
  const found: string[] = []
  if (await page.evaluate('document.documentElement.scrollHeight > innerHeight'))
    found.push('the window itself can be scrolled')
  for (const [colorScheme, rules] of [
    ['light', ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa', 'best-practice']],
    ['dark', ['color-contrast']],
  ] as const) {
    await page.emulateMedia({ colorScheme })
    await page.locator(`html[data-theme=${colorScheme}]`).waitFor({ state: 'attached' })
    // It would fetch every style sheet again, for a rule about turned screens.
    const options = { runOnly: rules, resultTypes: ['violations'], preload: false }
    const asked = [{ exclude: known }, options].map(value => JSON.stringify(value))
    const { violations }: AxeResults = await page.evaluate(`axe.run(${asked})`)
    for (const { id, impact, nodes } of violations)
      if (impact === 'critical' || impact === 'serious')
        found.push(...nodes.map(({ html }) => `${id} (${colorScheme}) ${html}`))
  }
  return found
}
