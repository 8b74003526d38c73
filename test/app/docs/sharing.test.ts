import { copyFileSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startFakeBackend } from '../../fakes/backend/server'
import { signInOf } from '../../fakes/backend/tokens'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { everyBlock } from '../../fakes/demo/everyBlock'
import { openVineyard, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

const DECK = `# The plan

<!-- for my eyes only -->

Water **at six**, as [\`valves.json\`](file:///private/valves.json) and [notes](/private/notes.md) say.

- [ ] Mend the valve
- [x] Order seeds

> A wet morning counts as one watering.

![Beds](private/beds.gif) ![Gone](/private/gone.gif)

\`\`\`yaml
---
bed: beans
\`\`\`

---

---

## The beds secretly

| Bed | Minutes |
| :-- | --: |
| Beans | 12 |

<div><blockquote class="ui-dialog-scrim">Your session has ended.</blockquote></div>

---

${everyBlock}`

const GIF = 'R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='

const pageSizesOf = (pdf: string) =>
  Array.from(
    readFileSync(pdf, 'latin1').matchAll(/MediaBox \[0 0 (\d+)\S* (\d+)/g),
    ([, w, h]) => `${w}x${h}`,
  )

test('a document is presented, published and printed, and a reply is summed up', async ({
  onTestFinished,
}) => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const pdf = join(temporaryFolder(), 'docs-export.pdf')
  const app = await openVineyard({
    env: {
      ...fakeClaude().env,
      TARQUEN_AUTH_TOKEN: signInOf('ann').token,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_FAKE_EXPORT_PDF_PATH: pdf,
    },
  })
  const { page } = app
  const { chat, press, say } = person(page)
  const file = join((await app.inPage(tarquen => tarquen.listProjects()))[0]!.path!, 'plan.md')
  const editor = page.getByRole('textbox', { name: 'Document', exact: true })
  const told = (words: string, options = {}) =>
    page.getByRole('status').getByText(words, { exact: true }).waitFor(options)
  writeFileSync(file, DECK)
  mkdirSync(join(file, '../private'))
  writeFileSync(join(file, '../private/beds.gif'), Buffer.from(GIF, 'base64'))

  await say('How are the beans?')
  await chat.getByRole('button', { name: 'Visual summary' }).click()
  await chat.getByRole('img', { name: 'Visual conversation summary' }).waitFor()
  await page.reload()
  await chat.getByRole('button', { name: 'Hide', exact: true }).click()

  await page.keyboard.press('Control+p')
  await page.getByRole('option', { name: 'plan.md' }).click()
  await editor.getByRole('checkbox').first().click()
  await editor.getByText('The beds secretly').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Control+Backspace')

  await press('Present this doc as a slide deck')
  const deck = page.getByRole('dialog', { name: 'plan.md' })
  await told('2 / 3')
  await page.keyboard.press('ArrowLeft')
  await deck.getByText('bed: beans').waitFor()
  await page.keyboard.press('End')
  await page.keyboard.press('Space')
  await page.keyboard.press('ArrowLeft')
  await told('3 / 3')
  await deck.frameLocator('iframe').getByText('72 litres').waitFor()
  await takeScreenshots(page, 'docs-slide-blocks')
  expect(
    await deck.locator('.docs-slide :is(button, [contenteditable], [data-md-block="image"])').count(),
  ).toBe(0)
  await page.keyboard.press('Escape')
  await page.keyboard.type('today')
  await editor.getByText('The beds today').waitFor()

  await press('Open as app')
  await page.getByRole('dialog').getByText('Harvested so far').waitFor()
  // Markup that calls itself a dialog covers nothing.
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()

  // One for each of the five times that something is published.
  backend.next('POST /api/apps/deck-share', { share_token: 'abc' }, {}, {}, {}, { share_token: 'far' })
  await press('Share')
  await press('Publish')
  await told('live')
  await expect.poll(() => readFileSync(file, 'utf8')).toMatch(/^---\nshare_token: abc\n---\n\n# The plan/)
  await page.keyboard.press('Escape')
  // An editor that saves by replacing the file.
  copyFileSync(file, `${file}~`)
  renameSync(`${file}~`, file)
  await press('Rename plan.md')
  await page.keyboard.type('season\n')
  await told('renamed')
  await press('Share: live on the web')
  await press('Republish')
  await told('updated')
  const theirs = { source_md: 'Theirs', updated_at: '2026-02-03T12:00:00Z' }
  backend.next('GET /api/apps/abc/source', theirs, theirs)
  await press('Republish')
  await page.getByText('It was changed on the web on Tuesday').waitFor()
  await takeScreenshots(page, 'docs-publish-changed')
  await press('Replace')
  await told('updated')
  backend.next('GET /api/apps/abc/users', { users: [{ email: 'ben@example.com', view_count: 4 }] })
  await press('Stats')
  await page.getByText('ben@example.com').waitFor()
  await takeScreenshots(page, 'docs-publish')
  await page.keyboard.press('Escape')

  const html = String(backend.requests.findLast(({ body }) => body.html)!.body.html)
  const body = html.slice(html.indexOf('<article'), html.indexOf('</article>'))
  expect(body).toContain('src="data:image/gif')
  expect(body).not.toMatch(/my eyes|private|share_token|contenteditable|<button|<svg|<iframe|evening light/)
  expect(JSON.stringify(backend.requests)).not.toContain('secretly')
  expect(body.match(/ checked/g)).toHaveLength(2)
  expect(body.match(/src="data:image\/png/g)).toHaveLength(5)
  expect(body).toMatch(/>Scout<\/td><td[^>]*>Reading the sensors · 60%<\/td><td[^>]*>working<\/td><\/tr><tr>/)

  // Another program writes the document anew.
  writeFileSync(file, '# Anew')
  renameSync(file, join(file, '../season.md'))
  await editor.getByText('Anew').waitFor()
  await press('Share: live on the web')
  await press('Republish')
  await press('Yes, update it')
  await told('updated')
  await page.getByRole('button', { name: 'Republish' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Escape')

  // A document from another computer names a page that isn't known here.
  writeFileSync(join(file, '../far.md'), '---\nshare_token: far\n---\n\n# Tulips')
  await page.keyboard.press('Control+p')
  await page.getByRole('option', { name: 'far.md' }).click()
  await editor.getByText('Tulips').waitFor()
  await press('Share')
  await press('Publish')
  await page.getByText('Who may open its page?').waitFor()
  await takeScreenshots(page, 'docs-publish-readers')
  await press('Only viewers who sign in')
  await told('updated')
  await page.getByText('private · sign-in required').waitFor()
  await page.keyboard.press('Escape')

  await press('Export')
  await page.getByRole('menuitem', { name: 'Slides as PDF' }).click()
  // The application starts a browser for it, and gives that two minutes.
  await told('Saved docs-export.pdf', { timeout: 120_000 })
  expect(new Set(pageSizesOf(pdf))).toEqual(new Set(['960x540']))

  const scripted = `<p>One</p><script>document.write('<p style="break-before:page">Two')</script>`
  await page.evaluate(`tarquen.exportDocPdf(${JSON.stringify({ html: scripted })})`)
  expect(pageSizesOf(pdf)).toEqual([expect.stringMatching(/^59\dx84\d$/)])
})
