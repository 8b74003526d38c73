import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { openVineyard, person } from '../../support/person'
import { resize, takeScreenshots } from '../../support/screenshots'

const PLAN = '# The plan\r\n\r\nWater at six.\r\n\r\n\r\n***\r\n'

test('a document is found, edited, changed from outside, restored, renamed and talked about', async () => {
  const claude = fakeClaude()
  const app = await openVineyard({ env: claude.env })
  const { page } = app
  const { chat, press, say } = person(page)
  const root = (await app.inPage(tarquen => tarquen.listProjects()))[0]!.path!
  const at = (name: string) => join(root, 'notes', name)
  const onDisk = (name: string) => expect.poll(() => readFileSync(at(name), 'utf8'))
  const editor = page.getByRole('textbox', { name: 'Document', exact: true })
  async function typeAfter(words: string, typed: string) {
    await editor.getByText(words).click()
    await page.keyboard.press('End')
    await page.keyboard.type(typed)
  }
  mkdirSync(at('.'))
  writeFileSync(at('plan.md'), PLAN)
  writeFileSync(at('long.md'), Array.from({ length: 200 }, (_, line) => `Line ${line}.`).join('\n\n'))

  await say('See [the long one](long.md)')
  const link = chat.getByRole('link', { name: 'the long one' })
  await link.waitFor()
  await page.keyboard.press('Control+p')
  await page.getByRole('option', { name: 'plan.md' }).waitFor()
  await page.keyboard.type('plan')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.evaluate('document.activeElement.ariaLabel')).toBe('Document')
  await typeAfter('Water at six.', '')
  // A dialog gives the caret back where it was.
  await page.keyboard.press('Control+p')
  await page.getByRole('option', { name: 'plan.md' }).waitFor()
  await page.keyboard.press('Escape')
  await editor.and(page.locator(':focus')).waitFor()
  await page.keyboard.type('!')
  await onDisk('plan.md').toBe(PLAN.replace('six.', 'six.!'))

  await page.keyboard.press('Control+f')
  await page.keyboard.type('WATER AT')
  await page.getByText('1 of 1').waitFor()
  await page.keyboard.press('Escape')
  expect(await page.evaluate('getSelection().toString()')).toBe('Water at')
  await page.keyboard.press('Control+Shift+ArrowLeft')
  expect(await page.evaluate('getSelection().toString()')).toBe('Water ')

  writeFileSync(at('plan.md'), PLAN.replace('six', 'seven'))
  await editor.getByText('Water at seven.').waitFor()

  await press('Version history')
  await page.getByRole('region', { name: 'Previous versions' }).getByText('Water at six.').waitFor()
  await takeScreenshots(page, 'docs-versions')
  await press('Restore this version')
  await onDisk('plan.md').toBe(PLAN.replace('six.', 'six.!'))
  await editor.press('Control+z')
  await onDisk('plan.md').toContain('seven')

  await typeAfter('Water at seven.', ' Tw')
  await press('Rename')
  await page.keyboard.type('dry\n')
  await editor.and(page.locator(':focus')).waitFor()
  await page.keyboard.type('ic')
  await press('Rename')
  await page.keyboard.type('watering')
  await typeAfter('Twic', '')
  await page.getByLabel('Rename watering.md').waitFor()
  await page.keyboard.type('e.')
  await say('Is that enough?')
  await expect.poll(() => claude.calls().at(-1)?.message).toContain(`"${at('watering.md')}" open`)
  await link.hover()
  await press('Apply to document')
  await onDisk('watering.md').toMatch(/seven\. Twice\..*\[the long one\]/s)

  // Before that, the text would be nowhere but here, and the document would stay open.
  await page.getByText('Saved', { exact: true }).waitFor()
  rmSync(at('watering.md'))
  await page.getByText('This file was moved or deleted.').waitFor()
  await takeScreenshots(page, 'docs-missing')
  await link.click()
  await editor.getByText('Line 150.').scrollIntoViewIfNeeded()
  await expect
    .poll(() => page.evaluate(`localStorage['tarquen:md-scroll-positions']?.includes('long.md')`))
    .toBe(true)
  await typeAfter('Line 150.', ' Last words')
  await page.reload()
  await editor.getByText('Line 150. Last words').waitFor()
  await expect.poll(() => page.evaluate(`document.querySelector('.docs-editor').scrollTop > 1000`)).toBe(true)

  await press('Close document')
  await page.keyboard.press('Control+p')
  await page.getByRole('option', { name: 'watering.md recent' }).click()
  await page.getByText('that file was moved or deleted — removed it from recents').waitFor()
  await takeScreenshots(page, 'docs-quick-open')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+Shift+O')
  await press('Expand document')
  await press('Document theme')
  await page.getByRole('menuitemradio', { name: 'Light' }).click()
  await editor.getByText('Line 150.').waitFor()
  await takeScreenshots(page, 'docs-expanded')

  // A document takes the focus only as it opens, and not once it was scrolled back to its top.
  await page.evaluate(`document.querySelector('.docs-editor').scrollTo(0, 0)`)
  await expect
    .poll(() => page.evaluate(`localStorage['tarquen:md-scroll-positions']?.includes('long.md')`))
    .toBe(false)
  await press('Show beside the view')
  await page.getByRole('button', { name: 'Expand document' }).and(page.locator(':focus')).waitFor()

  // What the person opens next doesn't stay behind it.
  await press('Expand document')
  await press('Show project files')
  await page.getByRole('complementary', { name: 'Files' }).click({ trial: true })
  await page.keyboard.press('Control+t')
  await page.getByRole('textbox', { name: 'Message' }).click({ trial: true })
  await press('Expand document')
  await press('Toggle sidebar')
  await page.getByRole('button', { name: 'New chat', exact: true }).first().click()
  await page.getByRole('textbox', { name: 'Message' }).click({ trial: true })

  await press('Expand document')
  await resize(page, { width: 600, height: 480 })
  await press('Browser')
  await expect.poll(async () => (await editor.boundingBox())!.width).toBeGreaterThan(200)
})
