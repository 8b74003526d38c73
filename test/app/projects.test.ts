import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { startApplication } from '../support/application'
import { openVineyard, person } from '../support/person'
import { temporaryFolder } from '../support/temporaryFolder'

test('a folder that the person picks is one project, now and after the next start', async () => {
  const folder = join(temporaryFolder(), 'vineyard')
  mkdirSync(folder)
  const app = await startApplication({ env: { TARQUEN_FAKE_PICK_DIRECTORY: folder } })
  const project = await app.inPage(tarquen => tarquen.addProject())
  expect(project).toMatchObject({ id: expect.stringMatching(/^p_/), path: folder, name: 'vineyard' })
  expect(await app.inPage(tarquen => tarquen.addProject())).toEqual(project)
  const file = join(app.home, '.tarquen/projects.json')
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual([project])

  const other = temporaryFolder()
  const refused = await app.inPage((tarquen, path) => tarquen.upsertLocalProject(path), other)
  expect(refused).toEqual({ ok: false, error: 'path not approved' })
  await app.quit()

  const later = await startApplication({ home: app.home })
  expect(await later.inPage(tarquen => tarquen.listProjects())).toEqual([project])
})

test('what waits for the end of a reply does not go out when its project is removed', async () => {
  const claude = fakeClaude()
  const { page } = await openVineyard(claude)
  const { list, press, say } = person(page)
  await say('sleeps')
  await say('Next')
  await page.getByText('Next', { exact: true }).waitFor()
  await list.getByText('vineyard').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Remove' }).click()
  await press('Remove')
  await press('Add a folder')
  await list.getByText('sleeps').click()
  await page.getByRole('button', { name: 'Send now' }).waitFor()
  expect(claude.calls().at(-1)?.message).toContain('sleeps')
})
