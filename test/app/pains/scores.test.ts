import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startFakeBackend } from '../../fakes/backend/server'
import { signInOf } from '../../fakes/backend/tokens'
import { launchForTest, startApplication } from '../../support/application'
import { gitProject } from '../../support/gitProject'
import { person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a project is measured and reviewed from the shell', async () => {
  const { root, project } = gitProject()
  async function run(name: string, ...args: string[]) {
    const { exited, printed } = launchForTest({ script: `scripts/${name}.js`, args, cwd: root })
    return [await exited, printed.out + printed.err] as const
  }
  expect(await run('product-score')).toEqual([
    0,
    expect.stringContaining('design_warnings: unmeasured (pass 0)'),
  ])
  expect(existsSync(join(root, '.nuvro/state/product-score.json'))).toBe(true)
  project.write({ 'src/A.tsx': '<p>This is where you can see all of your work</p>' })
  expect(JSON.parse((await run('product-score', '--json'))[1]).target.id).toBe('design_warnings')

  expect(await run('design-review', '--root', 'nowhere')).toEqual([
    1,
    expect.stringContaining('[scan-empty]'),
  ])
  expect((await run('design-review', '--root', 'nowhere', '--soft', '--no-receipt'))[0]).toBe(0)
  expect(readdirSync(join(root, 'nuvro/runs'))).toHaveLength(1)

  await run('team-measurement', 'drop', '--card=c1', '--member=ada', '--minutes=2', '--checked-by=codex')
  expect(await run('team-measurement')).toEqual([0, expect.stringContaining('1 dropped')])
})

test("the profile shows the day's score in the project", async () => {
  const { home, root, checkoutAt } = gitProject()
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  checkoutAt(home).write({ '.nuvro/credentials.json': JSON.stringify(signInOf('ann')) })
  const env = { TARQUEN_FAKE_PICK_DIRECTORY: root, TARQUEN_BACKEND_URL: backend.url }
  const { page, inPage } = await startApplication({ home, env })
  const { composer, press } = person(page)
  await press('Add a folder')
  await composer.waitFor()
  const { projectScore } = await inPage((tarquen, folder) => tarquen.getCurrentOperator(folder), root)
  expect(projectScore).toMatchObject({
    score: 44,
    label: 'Needs one closed loop',
    bestMove: 'Write README.md',
  })
  expect(readdirSync(join(root, '.nuvro/state/operator-scorecards'))).toHaveLength(1)
  await press('Open profile menu')
  await page.locator('[data-profile-menu-item="Profile"]').click()
  await page.getByText('Write README.md').waitFor()
  await takeScreenshots(page, 'day-score')
})
