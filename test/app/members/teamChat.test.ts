import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { layDemoHome } from '../../fakes/demo/home'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { person } from '../../support/person'
import { resize, takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a morning with the team: search, feedback, hiring, the first meeting, and letting go', async () => {
  const home = temporaryFolder()
  layDemoHome(home)
  const team = join(home, 'garden/nuvro/team')
  const codex = fakeCodex()
  const app = await startApplication({
    home,
    env: { ...fakeNuvro().env, ...codex.env, TARQUEN_START_VIEW: '' },
  })
  const { page } = app
  const { chat, composer, list, press, say } = person(page)
  const reads = (words: string | RegExp) => page.getByText(words).first().waitFor()
  const row = (slug: string) => page.locator(`[data-member="${slug}"]`)

  await reads("Hi, I'm Nuvro.")
  await row('scout').waitFor()
  await expect.poll(() => app.telemetry('team_chat_startup')).toMatchObject([{ ok: true }])
  const ended = { projectId: 'p_demo', threadId: 'desk_p_demo_team_nuvro', status: 'stopped' } as const
  // A reply that ends at the desk in view earns no notice.
  await expect
    .poll(() => app.inPage((tarquen, turn) => tarquen.notifyTurnDone(turn), ended))
    .toMatchObject({ reason: 'focused' })
  await takeScreenshots(page, 'team-chat')
  await resize(page, { width: 960, height: 480 })
  await row('scout').click({ trial: true })
  await resize(page, { width: 1400, height: 900 })

  const search = page.getByRole('textbox', { name: 'Search teammates and chats' })
  await search.fill('zeppelin')
  await reads('No chats mention that.')
  await search.fill('water twice a day')
  await page.getByRole('region', { name: 'In your chats' }).getByRole('button', { name: /^Ada/ }).click()
  await chat.getByRole('list', { name: 'Steps of this run' }).first().waitFor()
  await search.clear()

  await press('Ada: ')
  await page.getByRole('textbox', { name: 'Feedback for Ada' }).fill('Water at dawn')
  await page.keyboard.press('Enter')
  await reads('Ada reads it before the next run.')
  expect(readFileSync(join(team, 'ada/feedback.md'), 'utf8')).toContain('Water at dawn')
  await page.getByPlaceholder('No limit: your Codex subscription').waitFor()
  await reads('Today: no runs yet.')
  await takeScreenshots(page, 'team-dashboard')
  await resize(page, { width: 1400, height: 900 })

  await page.getByRole('region', { name: 'New message' }).getByRole('textbox').fill('Net the cherries')
  await press('Add to message')
  await page.getByRole('menuitem', { name: 'Send as task' }).click()
  await reads('Made "Net the cherries" a task.')
  await takeScreenshots(page, 'team-task')
  await resize(page, { width: 1400, height: 900 })

  await row('scout').getByText('Scout').click()
  await page.getByRole('region', { name: 'Proposal' }).getByText('May I try wool pellets').waitFor()
  await press('Pass')
  await reads('Passed. Scout proposes another move at the next wake.')
  expect(readFileSync(join(team, 'scout/goals.json'), 'utf8')).toContain('"discarded"')

  await row('basil').getByText('Basil').click()
  await press('Archive Basil')
  await page.getByRole('dialog').getByText('Bring the seed list up to date').waitFor()
  await press('Reassign and archive')
  await row('basil').waitFor({ state: 'detached' })
  await press('Undo')
  await row('basil').waitFor()
  await reads('No open tasks.')

  await press('World')
  await press('New teammate')
  await press('Continue')
  await page.getByRole('dialog').getByRole('textbox', { name: 'Name' }).fill('Fern')
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^Engine/ })
    .click()
  await page
    .getByRole('menuitemradio', { name: /^Codex/ })
    .first()
    .click()
  await page.getByRole('dialog').getByRole('button', { name: 'Hire' }).click()
  await reads("Hi, I'm Fern.")
  await page.locator('textarea[aria-label="Message"]:focus').waitFor()
  await press('Research and brief me')
  await expect
    .poll(() => JSON.stringify(codex.asked('turn/start') ?? ''), { timeout: 30_000 })
    .toMatch(/You are Fern, and you just joined this team.*research the topics/)

  await page.keyboard.press('Control+n')
  await list.getByRole('group', { name: 'Fern conversations' }).waitFor()
  await press('Main chat')
  await press('New chat with Fern')
  await say('A second matter')
  await list.getByRole('group', { name: 'Fern conversations' }).getByText('A second matter').waitFor()
  await press('New chat with Fern')
  await composer.pressSequentially('Half a thought')
  await list.getByRole('group', { name: 'Fern conversations' }).getByText('Draft').waitFor()
  await press('Main chat')
  await reads("Hi, I'm Fern.")

  await press('World')
  await press('Fern: ')
  await press('Archive Fern')
  await press('Archived · 1')
  await press('Delete Fern')
  const question = page.getByRole('alertdialog')
  expect(await question.getByRole('button', { name: 'Delete' }).isDisabled()).toBe(true)
  await question.getByRole('textbox').fill('fern')
  await page.keyboard.press('Enter')
  await question.waitFor({ state: 'detached' })
  expect(existsSync(join(team, 'fern'))).toBe(false)
  await expect.poll(() => app.inPage(tarquen => tarquen.listChatDrafts())).toEqual([])

  await page.reload()
  await chat.getByText("Hi, I'm Nuvro.").first().waitFor()
  expect(await chat.getByText("Hi, I'm Nuvro.").count()).toBe(1)
  await page.locator('[data-sidebar-mode="chats"]').click()
  await list.getByText('Projects').waitFor()
})
