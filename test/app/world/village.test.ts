import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { layDemoHome } from '../../fakes/demo/home'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { person } from '../../support/person'
import { resize, takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a walk through the village: a talk, a replay, a request, and on to the next', async () => {
  const home = temporaryFolder()
  layDemoHome(home)
  const list = join(home, '.tarquen/projects.json')
  const orchard = { id: 'orchard', kind: 'local', name: 'Orchard', path: join(home, 'orchard'), addedAt: 1 }
  mkdirSync(join(orchard.path, 'nuvro/team'), { recursive: true })
  writeFileSync(list, JSON.stringify([...JSON.parse(readFileSync(list, 'utf8')), orchard]))
  const { page } = await startApplication({
    home,
    env: { ...fakeNuvro().env, ...fakeClaude().env, TARQUEN_START_VIEW: '' },
  })
  const { composer } = person(page)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  const reads = (words: string | RegExp) => page.getByText(words).first().waitFor()
  async function look(name: string): Promise<void> {
    await takeScreenshots(page, `world-${name}`)
    await resize(page, { width: 1400, height: 900 })
  }

  await press('World')
  await reads('Claimed a task')
  await page.keyboard.press('h')
  await page.getByRole('complementary', { name: 'Team', exact: true }).waitFor({ state: 'hidden' })
  await page.keyboard.press('h')
  await reads('Claimed a task')
  await look('village')

  // Nobody strolls, so that only Ada comes within reach of the way up the street.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const canvas = page.locator('.world-canvas')
  const { width, height } = (await canvas.boundingBox())!
  await canvas.click({ position: { x: width * 0.42 - 60, y: height * 0.46 - 110 } })
  await expect
    .poll(
      async () => {
        await page.keyboard.press('e')
        return page.getByRole('region', { name: 'Talk with Ada' }).count()
      },
      { timeout: 20_000 },
    )
    .toBe(1)
  await page.getByRole('textbox', { name: 'Your line' }).pressSequentially('How are the beans?')
  await page.keyboard.press('Enter')
  await reads('You said: How are the beans?')
  await page.getByRole('button', { name: 'Stop', exact: true }).waitFor({ state: 'detached' })
  await look('talk')
  await press('Close')

  // Whom the person talks with, they walk up to.
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  await press('Basil')
  await press('Talk')
  const across = () =>
    page.evaluate<number>("JSON.parse(localStorage.getItem('nuvro:world-progress:p_demo')).x")
  await expect.poll(across, { timeout: 20_000 }).toBeGreaterThan(770)
  await press('Close')

  await press('Replay')
  await reads(/by 3 teammates · \d changed something/)
  await reads(/^Working at this moment: /)
  await look('replay')
  await press('Earlier day')
  await reads('Working at this moment: Scout (Read up on heavy soil)')
  await press('Close')

  await press('Feature places')
  await press('rain-barrel')
  await page.getByText('Water from the roof').selectText()
  await page.getByRole('button', { name: 'Add selected passage' }).first().click()
  const dialog = page.getByRole('dialog')
  await expect.poll(() => dialog.getByRole('textbox').inputValue(), { timeout: 20_000 }).toContain('idea.md')
  await dialog.getByRole('combobox').selectOption('basil')
  await look('feature')
  await press('Open with request')
  await expect
    .poll(() => composer.inputValue(), { timeout: 20_000 })
    .toMatch(/^Feature: nuvro\/features\/rain-barrel\n\nFrom .*Water from the roof/s)

  await press('World')
  await press('Map')
  await reads('1 teammate met · 1 conversation')
  await look('map')
  await dialog.getByRole('button', { name: /^Orchard/ }).click()
  await reads('No team members')
  await press('Replay')
  await reads('No saved work runs yet.')

  // Opened as an app it has the whole window, and the sidebar returns when it closes.
  const village = page.getByRole('region', { name: 'Orchard village' })
  const widthOfVillage = async () => (await village.boundingBox())?.width
  expect(await widthOfVillage()).toBeLessThan(1400)
  await press('Apps')
  await page.getByRole('main').getByText('World', { exact: true }).click()
  await expect.poll(widthOfVillage, { timeout: 20_000 }).toBe(1400)
  await look('whole-window')
  await press('Close the world')
  await page.getByRole('complementary', { name: 'Sidebar' }).waitFor()

  // In a narrow window the list makes room for it.
  await resize(page, { width: 600, height: 480 })
  await page.getByRole('complementary', { name: 'Sidebar' }).waitFor({ state: 'hidden' })
  await press('Toggle sidebar')
  await press('World')
  await dialog.waitFor({ state: 'detached' })
  await village.waitFor()
})
