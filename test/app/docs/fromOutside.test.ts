import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { launchForTest, startApplication } from '../../support/application'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a document in another encoding opens to be read, and says why it is not edited', async () => {
  const folder = temporaryFolder()
  const bytes = Buffer.from('# Größe\n\nSee [the source](https://example.com).\n', 'latin1')
  writeFileSync(join(folder, 'old.md'), bytes)
  const { page, ...app } = await startApplication({ cwd: folder, args: ['old.md'] })
  await page.getByRole('heading', { name: 'Größe' }).click()
  await page.getByRole('status').getByText('not saved as UTF-8').waitFor()
  await page.keyboard.type('Lost?')
  await takeScreenshots(page, 'docs-read-only')
  await app.quit()
  expect(readFileSync(join(folder, 'old.md'))).toEqual(bytes)
})

test('files named on a command line open without a project, and a quit keeps the last words', async () => {
  const folder = temporaryFolder()
  for (const name of ['first', 'second', 'third']) writeFileSync(join(folder, `${name}.md`), `The ${name}.\n`)
  const app = await startApplication({ cwd: folder, args: ['first.md', 'second.md'] })
  const editor = app.page.getByRole('textbox', { name: 'Document', exact: true })
  await editor.getByText('The second.').waitFor()

  mkdirSync(join(folder, 'below'))
  await launchForTest({ home: app.home, cwd: join(folder, 'below'), args: ['../third.md'] }).exited
  await editor.getByText('The third.').click()
  await takeScreenshots(app.page, 'docs-alone')
  await app.page.keyboard.type(' Bye')
  await app.quit()
  expect(readFileSync(join(folder, 'third.md'), 'utf8')).toBe('The third. Bye\n')
})
