import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { writeTree } from '../../support/cloudFolders/trees'
import { answerQuestion } from '../../support/person'
import { resize } from '../../support/screenshots'
import { showAllSurfaces } from '../../support/surfaces'
import { temporaryFolder } from '../../support/temporaryFolder'

const pod = (slug: string, parent: string) =>
  JSON.stringify({ version: 1, slug, name: slug, parent, lead: 'scout' })

test('a person trains a teammate, wakes it, gives it a task, stops that and puts it to sleep', async () => {
  const home = temporaryFolder()
  writeTree(home, {
    '.tarquen/projects.json': JSON.stringify([
      { id: 'p1', name: 'garden', kind: 'local', path: join(home, 'garden') },
    ]),
    'garden/nuvro/pods/beds.json': pod('beds', 'shed'),
    'garden/nuvro/pods/shed.json': pod('shed', 'beds'),
  })
  const tool = fakeNuvro()
  tool.fail({ 'member alive': 'hangs afterwards' })
  const app = await startApplication({ home, env: tool.env })
  const { page } = app
  const press = (name: string) =>
    page.getByRole('button', { name, exact: true }).first().click({ noWaitAfter: true })
  const reads = (words: string) => page.getByText(words).first().waitFor()
  const unfold = (title: string) => page.locator('summary').getByText(title, { exact: true }).click()
  const row = (state: string) =>
    page.locator(`[data-team-hub-member-label="Scout"][data-team-hub-member-primary-state="${state}"]`)
  await showAllSurfaces(page)
  await resize(page, { width: 1400, height: 900 })
  await page.locator('[data-sidebar-nav="team"]').click()
  await reads('No members yet')

  await press('+ Member')
  for (const answer of [
    'Scout',
    'Researcher',
    'Find seeds',
    'Reads only',
    'A list with sources',
    'It costs money',
  ]) {
    expect(await page.getByRole('button', { name: 'Create room' }).isDisabled()).toBe(true)
    await page.locator('[data-member-training-input]').fill(answer)
    await page.keyboard.press('Enter')
  }
  await press('Create room')
  await reads('Wake streams live steps here.')

  await press('Wake Scout')
  await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  await reads('Scout is alive for 15 min')
  await unfold('Whole team')
  await press('Wake visible team for 15 min')
  await reads('Every visible member is awake.')

  await page.getByPlaceholder("Tell Scout what's next").fill('find three seed shops')
  await page.keyboard.press('Enter')
  await page
    .locator('[data-team-hub-run-action="stop"]')
    .or(page.getByText('started a run.'))
    .first()
    .waitFor()
  await press('Close workbench')
  await page.getByPlaceholder('Drop a goal').fill('duration status')
  await page.keyboard.press('Enter')
  await page.getByRole('log', { name: 'Commander chat' }).getByText('no duration loop found').waitFor()
  await page.getByPlaceholder('Talk to Commander').fill('wake up zed')
  await page.keyboard.press('Enter')
  await reads('No one named "zed" on this project. Scout is here.')
  await page.locator('[data-team-hub-task-chats]').getByText('find three seed shops').first().click()
  await reads('Briefing first.')
  await press('Back to Team')
  await page.locator('[data-team-hub-run-action="stop"][data-team-hub-run-id^="task:"]').click()
  await reads('No task is running.')

  await press('Sleep Scout')
  await row('Asleep').waitFor()
  expect(tool.calls().filter(({ args }) => args[1] === 'alive')).toHaveLength(1)

  for (const title of ['More', 'Backstage', 'System']) await unfold(title)
  await press('Pause')
  await page.locator('[data-team-hub-loop-control="paused"]').waitFor()

  await press('Team view')
  await page.getByRole('menuitemradio', { name: 'Org chart' }).click()
  await page.locator('.team-hub-org > [data-tone="warning"]').waitFor()
  expect(await page.locator('[data-team-pod-card]').count()).toBe(2)

  await resize(page, { width: 600, height: 480 })
  await expect
    .poll(() => page.locator('.team-hub').evaluate(hub => hub.scrollWidth - hub.clientWidth))
    .toBe(0)
  const box = async (selector: string) => (await page.locator(selector).boundingBox())!
  const newTab = await box('.frame-tab-new')
  expect(newTab.x + newTab.width).toBeLessThanOrEqual((await box('[data-project-switcher="trigger"]')).x)

  // The bar is fullest beside a chat, while nobody is signed in.
  await press('New chat')
  await page.locator('[data-files-launcher]').waitFor()
  for (const width of [600, 680]) {
    await resize(page, { width, height: 480 })
    await expect
      .poll(() => page.locator('.frame-top-bar-items').evaluate(bar => bar.scrollWidth - bar.clientWidth))
      .toBe(0)
  }
})
