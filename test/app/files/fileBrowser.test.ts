import { expect, test } from 'vitest'
import { startApplication } from '../../support/application'
import { readTree, writeTree } from '../../support/cloudFolders/trees'
import { person, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a person browses, edits, renames, previews and creates files, and finds their place again', async () => {
  const root = vineyard()
  writeTree(root, {
    'README.md': '# Vineyard\n',
    'page.html':
      '<h1 style="width: 1200px; margin: 0"></h1><script>document.body.firstChild.append("Drawn")</script>',
    'src/prune.ts': 'export const buds = 2\r\n\r\n// In February.\r\n',
    'src/rows.json': '[]',
  })
  const app = await startApplication({ env: { TARQUEN_FAKE_PICK_DIRECTORY: root } })
  const { page } = app
  const files = page.getByRole('complementary', { name: 'Files' })
  const press = (name: string) => files.getByRole('button', { name, exact: true }).click()
  await person(page).press('Add a folder')
  await person(page).press('Show project files')
  await press('src')
  await takeScreenshots(page, 'files-tree')

  await press('prune.ts')
  await press('Edit')
  await page.keyboard.type('// ')
  await takeScreenshots(page, 'files-editor')
  await page.reload()
  await files.getByRole('textbox').press('Control+s')
  await files.getByRole('button', { name: 'Edit', exact: true }).waitFor()
  expect(readTree(root)['src/prune.ts']).toBe('// export const buds = 2\r\n\r\n// In February.\r\n')

  await press('Rename prune.ts')
  await page.keyboard.type('rows.json\n')
  await files.getByText('A file with that name already exists').waitFor()
  await press('Rename prune.ts')
  await page.keyboard.type('cut')
  // The window loses the focus for a moment.
  await page.evaluate("document.activeElement.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))")
  await page.keyboard.type('.ts\n')
  await files.getByRole('button', { name: 'Rename cut.ts' }).waitFor()
  await page.reload()
  await files.getByText('In February.').waitFor()
  await press('Hide chat')
  await person(page).composer.waitFor({ state: 'hidden' })
  await takeScreenshots(page, 'files-code')
  await press('Show chat')

  await press('Back to the folder')
  await press('page.html')
  await files.locator('iframe[sandbox="allow-scripts"]').contentFrame().getByText('Drawn').waitFor()
  await files.getByText(/1208×\d+ · \d+%/).waitFor()
  await takeScreenshots(page, 'files-preview')

  await press('Back to the folder')
  await press('README.md')
  const document = page.getByRole('complementary', { name: 'Open document' })
  await document.getByText('Vineyard').waitFor()
  await document.getByText('README.md').dblclick()
  await page.keyboard.type('About.md\n')
  await files.getByRole('button', { name: 'About.md' }).waitFor()
  await person(page).press('Close document')

  await press('New file')
  await takeScreenshots(page, 'files-new')
  await page.keyboard.type('plan\n')
  await files.locator('[role="textbox"]:focus').waitFor()
  await page.keyboard.type('# Plan\n## Spring\n')
  await expect.poll(() => readTree(root)['plan.md']).toContain('## Spring')
  // On a busy computer the last line is saved by itself, and an edit that isn't saved yet stays.
  await files.getByText('Saved', { exact: true }).waitFor()
  writeTree(root, { 'plan.md': '# Plan\n\n## Spring\n\nPrune the rows.' })
  await files.getByText('Prune the rows.').waitFor()
  await press('Document outline')
  await takeScreenshots(page, 'files-markdown')
  await page.getByRole('dialog').getByRole('button', { name: 'Spring' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await files.getByRole('heading', { name: 'Spring' }).click()
  await page.keyboard.press('End')
  await page.keyboard.type('time')
  await files.getByRole('heading', { name: 'Springtime' }).waitFor()
  await app.quit()
  expect(readTree(root)['plan.md']).toContain('# Plan\n\n## Springtime')
})
