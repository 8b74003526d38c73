import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { json, refuse } from '../../fakes/backend/answers'
import { startFakeBackend } from '../../fakes/backend/server'
import { layDemoHome } from '../../fakes/demo/home'
import { startApplication } from '../../support/application'
import { readTree, writeTree } from '../../support/cloudFolders/trees'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a project goes onto a cloud computer, follows edits by itself, and is taken off again', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  layDemoHome(home)
  const root = join(home, 'garden')
  // Git ignores the garden's own state, so that stays here.
  const sharedFiles = () =>
    Object.fromEntries(Object.entries(readTree(root)).filter(([path]) => !path.startsWith('.nuvro/')))
  const twin = join(backend.computers.ofPerson().folder, 'projects/garden')
  writeTree(twin, { 'README.md': 'From the cloud' })
  const { page } = await startApplication({
    home,
    env: { TARQUEN_BACKEND_URL: backend.url, TARQUEN_APP_URL: backend.url },
  })
  const popover = page.getByRole('dialog', { name: 'Cloud folder of garden' })
  const press = (name: string) => popover.getByRole('button', { name }).click()

  await page.getByRole('navigation').getByText('garden', { exact: true }).first().click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Cloud computer' }).click()
  await popover.getByText('Acme').waitFor()
  await takeScreenshots(page, 'cloud-folder-choice')
  await press('Your computer')
  await popover.getByText('1 file changed on both sides').waitFor()
  expect(readTree(twin)).toEqual(sharedFiles())
  await takeScreenshots(page, 'cloud-folder-match')

  backend.next('POST /api/ai-computer/user/wake', refuse(403, 'No'))
  await press('Sync now')
  await popover.getByText('The cloud computer did not start. Try again.').waitFor()
  await takeScreenshots(page, 'cloud-folder-problem')

  writeTree(root, { 'notes/later.md': 'Nobody presses a button' })
  await popover.getByText('Both sides match', { exact: true }).waitFor({ timeout: 60_000 })
  expect(readTree(twin)).toHaveProperty(['notes/later.md'])

  // A page that loads in the middle of a sync must not say that all is well.
  const waking = new Promise<ServerResponse>(resolve =>
    backend.next('POST /api/ai-computer/user/wake', resolve),
  )
  // On a busy computer, what was written above may have set off one more by itself.
  await Promise.any([press('Sync now'), waking])
  const wake = await waking
  await page.reload()
  await page.getByRole('button', { name: 'Syncing' }).click()
  await popover.getByText('Starting your computer').waitFor()
  json({ status: 'running' })(wake)
  await popover.getByText('Both sides match', { exact: true }).waitFor()

  await press('Take off cloud')
  await popover.getByText('Taken off the cloud').waitFor()
  await popover.getByRole('button', { name: 'Choose a computer' }).waitFor()
  expect(readTree(twin)).toEqual(sharedFiles())
})
