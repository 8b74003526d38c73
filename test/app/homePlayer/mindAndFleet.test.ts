import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isPidAlive } from '../../../src/lib/base/process/processIdentity'
import { startFakeBackend } from '../../fakes/backend/server'
import { layDemoHome } from '../../fakes/demo/home'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { fakeHomePlayer, PATIENT } from '../../support/homePlayerAtWork'
import { resize, takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a person lends this computer to their business, and has Olni draw their ideas', async () => {
  const olni = await fakeHomePlayer()
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  layDemoHome(home)
  const { page, quit } = await startApplication({
    home,
    env: {
      ...fakeNuvro().env,
      ...olni.env,
      ...fakeMac().env,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_START_VIEW: '',
    },
  })
  const lending = page.getByRole('region', { name: 'Drafting for a business' })
  const lastRun = lending.getByRole('group', { name: 'Last run' })
  const press = (name: string) =>
    lending.getByRole('button', { name, exact: true }).click({ timeout: 60_000 })
  async function openLending() {
    await page.getByRole('button', { name: 'Settings', exact: true }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Computer', exact: true }).click()
  }

  await openLending()
  await press('Connect to Acme')
  await lending.getByText('Drafts are written by Olni').waitFor()
  await takeScreenshots(page, 'lending-first')
  await press('Set up Olni')
  await press('Lend this computer')

  olni.behave({ replies: [{ kind: 'draft', when: 'Spring', hangs: true }] })
  await press('Draft Spring opening hours')
  await expect.poll(() => olni.requests('draft').length, PATIENT).toBe(1)
  await page.reload()
  await openLending()
  await press('Stop')
  await lastRun.getByText(/^No draft was delivered/).waitFor()
  await press('Release')
  await lastRun.getByText('Given back to the business.').waitFor()

  await press('New task')
  await lending.getByLabel('Title').fill('Thank-you card')
  await lending.getByLabel('Instructions').fill('Two lines for our first hundred customers.')
  await takeScreenshots(page, 'lending-new')
  await press('Add task')
  await press('Draft Thank-you card')
  await lastRun.getByText('Delivered for review.').waitFor()
  await lastRun.scrollIntoViewIfNeeded()
  await takeScreenshots(page, 'lending-delivered')
  const delivered = await lastRun.locator('figcaption').innerText()
  for (const root of [join(home, 'garden'), backend.computers.ofBusiness().folder])
    expect(readFileSync(join(root, delivered), 'utf8')).toMatch(/^Thank-you card\n/)
  await page.keyboard.press('Escape')

  const view = page.getByRole('main')
  async function type(label: string, text: string) {
    await view.getByLabel(label, { exact: true }).fill(text)
    await page.keyboard.press('Enter')
  }
  await resize(page, { width: 1600, height: 1000 })
  await page.locator('[data-apps-launcher]').click()
  await view.locator('[data-app-card="mind"]').click()
  await type('New idea', 'Swap seeds with the neighbours')
  await view.getByRole('img', { name: 'Seeds → Neighbours' }).evaluate(picture => picture.decode())
  await type('New idea', 'Neighbours borrow seeds, grow plants, gather others, return them')
  await view.getByText('Earlier: Swap seeds with the neighbours').waitFor()
  await type('Ask Olni about this idea', 'Where do I begin?')
  await view.getByText(/what surprises you\.$/).waitFor()
  await takeScreenshots(page, 'mind-drawn')

  await quit()
  expect(olni.calls('serve').filter(({ pid }) => isPidAlive(pid))).toEqual([])
  expect(statSync(join(home, '.tarquen/mind/cards.jsonl')).mode & 0o777).toBe(0o600)
  expect(readdirSync(join(home, '.tarquen/mind/chats'))).toHaveLength(1)
  expect(JSON.stringify(backend.requests)).not.toMatch(/neighbours/i)
})
