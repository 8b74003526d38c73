import { join } from 'node:path'
import { expect, test } from 'vitest'
import { layDemoHome } from '../../fakes/demo/home'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test("the sidebar lists the members and features in a project's folder", async () => {
  const home = temporaryFolder()
  layDemoHome(home)
  const { page, inPage } = await startApplication({ home, env: fakeNuvro().env })
  const row = (name: RegExp) => page.locator('.frame-sidebar').getByRole('button', { name })
  await row(/^Expand Team/).click()
  await row(/^Expand Features/).click()
  for (const name of [/^Ada/, /^Basil/, /^Scout/, /^Frost warning/]) await row(name).waitFor()
  await takeScreenshots(page, 'members-sidebar')

  const answers = await inPage(async tarquen => {
    const projectPath = (await tarquen.listProjects()).find(({ name }) => name === 'garden')!.path!
    return [
      await tarquen.renameProjectMember({ projectPath, slug: 'basil', name: 'Rosemary' }),
      await tarquen.archiveProjectMember({ projectPath, slug: 'scout', taskAction: 'stop' }),
    ]
  })
  expect(answers).toMatchObject([
    { ok: true },
    { archivedPath: expect.stringContaining(join(home, 'garden')) },
  ])
  await page.reload()
  await row(/^Expand Team/).click()
  await row(/^Rosemary/).waitFor()
  expect(await row(/^Scout/).count()).toBe(0)
})
