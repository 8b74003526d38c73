import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { gitProject } from '../../support/gitProject'
import { takeScreenshots } from '../../support/screenshots'
import { showAllSurfaces } from '../../support/surfaces'

const RAW_ID = '01J9ZQ4V8K3M5N7P2R6T0W1XYZ'

test('an idea becomes a task, is done, reviewed and accepted, and the project brain knows of it', async () => {
  const tasks = Array.from({ length: 10 }, (_, at) => ({
    id: `t${at}`,
    display_id: `GAR-${at}`,
    title: `Weed row ${at}`,
    status: at === 0 ? 'claimed' : 'open',
    owner: 'scout',
    messages: [{ actor: 'scout', content: `After ${RAW_ID}` }],
  }))
  const { root } = gitProject({
    'nuvro/team/scout/MEMBER.md': '# Scout\n',
    'nuvro/wiki/index.md': '# The garden\n',
    '.nuvro/state/tasks.projection.json': JSON.stringify({ schema: 'nuvro.task_projection.v1', tasks }),
    '.nuvro/state/missions.jsonl':
      '{"schema":"nuvro.mission.v1","id":"frost","objective":"Outlast the frost","status":"ready"}\n',
  })
  const tool = fakeNuvro()
  const app = await startApplication({
    env: { ...fakeCodex().env, ...fakeClaude().env, ...tool.env, TARQUEN_FAKE_PICK_DIRECTORY: root },
  })
  const { page } = app
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()
  const press = (name: string | RegExp) => button(name).click()
  const board = page.locator('[data-task-surface-mode]')
  const called = (verb: string) =>
    tool.calls().flatMap(({ args }) => (args[1] === verb ? args.join(' ') : []))
  await showAllSurfaces(page)
  await press('Add a folder')

  await press('Tasks')
  await board.getByText('After 01J9ZQ4V', { exact: true }).waitFor()
  tool.fail({ 'task claim': 'refuses' })
  await page.keyboard.type('Sow beans\n')
  await press(/^Sow beans/)
  await takeScreenshots(page, 'tasks-plan')
  await press('Execution policy')
  await press('Codex')
  await page.keyboard.press('Escape')
  await press('Get it done')
  await board.getByRole('alert').waitFor()
  tool.fail({})
  await press('Get it done')
  await board.getByText(/^Sent \w+ to codex · Now in Doing$/).waitFor()
  await page.getByRole('complementary').getByText('Owner: codex.').first().waitFor()

  await press('Do 2')
  await board.getByLabel('Already done?').fill('npm test passed')
  await press('Move to review')
  await press('Review 1')
  await board
    .locator('[data-task-review-capability-lane="needs-agent"][data-task-review-capability-safe="true"]')
    .click()
  expect(await button('Revise').isDisabled()).toBe(true)
  await board.getByText('Review needed').waitFor()
  await press('Review and approve')
  await board.getByText('Review ready', { exact: true }).waitFor()
  await takeScreenshots(page, 'tasks-review')
  expect(called('review')).toEqual([])
  await press('Review and approve')
  await board
    .locator('[data-task-lane-group="done"]')
    .getByText(/^Accepted proof/)
    .waitFor()
  expect(called('review')).toEqual([expect.stringContaining('--reward 1')])

  await press('Missions')
  await page.getByRole('heading', { name: 'Outlast the frost' }).waitFor()

  await press('Open Nuvro Intelligence')
  const brain = page.getByRole('complementary', { name: 'Nuvro Intelligence' })
  await brain.getByText('npm test passed').waitFor()
  await brain.getByRole('button', { name: 'Tasks 10' }).click()
  expect(await brain.getByText(/ · v\d+$/).count()).toBe(8)
  await brain
    .getByRole('button', { name: /^Weed row/ })
    .first()
    .click()
  await press(/^Task Weed row/)
  await page.getByRole('region', { name: 'Task details' }).getByText('No proof recorded.').waitFor()
  await takeScreenshots(page, 'tasks-brain')
  await page.keyboard.press('Escape')

  await press('Embed Nuvro')
  const attached = () =>
    app.inPage(async tarquen => {
      const [project] = await tarquen.listProjects()
      return (await tarquen.listThreads(project!.id)).flatMap(chat => chat.nuvroContext?.attachedDocs ?? [])
    })
  await expect.poll(attached, { timeout: 30_000 }).toEqual([join(root, 'nuvro/wiki/index.md')])
})

test('ideas that still wait for the one before them are back in the field after a reload', async () => {
  const { root } = gitProject({ 'nuvro/wiki/index.md': '# The garden\n' })
  const tool = fakeNuvro()
  tool.fail({ 'task new': 'hangs' })
  const { page } = await startApplication({ env: { ...tool.env, TARQUEN_FAKE_PICK_DIRECTORY: root } })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  const field = page.getByRole('textbox', { name: 'Capture' })
  await showAllSurfaces(page)
  await press('Add a folder')
  await press('Tasks')
  await field.fill('Sow beans')
  await field.press('Enter')
  for (const idea of ['Weed the beds', 'Net the cherries']) {
    await field.fill(idea)
    await field.press('Enter')
  }
  const hanging = () => tool.calls().find(({ args }) => args[1] === 'new')?.pid
  await expect.poll(hanging).toBeDefined()
  await field.fill('Stake the')
  await page.reload()
  await expect.poll(() => field.inputValue()).toBe('Weed the beds; Net the cherries; Stake the')
  // What the tool has begun to change may outlive the application.
  process.kill(hanging()!, 'SIGKILL')
})
