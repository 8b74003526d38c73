import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeDesktop } from '../../fakes/desktop'
import { openVineyard, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('picked, dropped and pasted files reach the engine with the context pack, and a link to a file opens it', async () => {
  const [claude, desktop, elsewhere] = [fakeClaude(), fakeDesktop(), temporaryFolder()]
  const app = await openVineyard({ env: { ...claude.env, ...desktop.env, TARQUEN_CONTEXT_ROUTER: '1' } })
  const { page } = app
  const { chat, composer, press, say } = person(page)
  const root = (await app.inPage(tarquen => tarquen.listProjects()))[0]!.path!
  const picture = await page.screenshot()
  mkdirSync(join(root, 'nuvro'), { recursive: true })
  writeFileSync(join(root, 'nuvro/MAP.md'), 'pump.ts drives the pump')
  writeFileSync(join(root, 'beds.png'), picture)
  const [notes, keys] = [join(elsewhere, 'notes.txt'), join(elsewhere, '.env')]
  writeFileSync(notes, 'Water at six.')
  writeFileSync(keys, 'KEY=hidden')
  const chips = page.getByRole('list', { name: 'Attached files' })

  await press('Attach files')
  const picker = await app.otherWindow('Attach files')
  await picker.getByLabel('Files and folders').selectOption('beds.png')
  // The window is gone before it can confirm the key.
  void picker
    .getByLabel('Files and folders')
    .press('Enter')
    .catch(() => {})
  await chips.locator('img[src^="data:image/png"]').waitFor()

  const browser = await page.context().newCDPSession(page)
  const { x, y } = (await composer.boundingBox())!
  const data = { items: [], files: [notes, keys], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await browser.send('Input.dispatchDragEvent', { type, x: x + 9, y: y + 9, data })
  await chips.getByText('.env').waitFor()

  await page.evaluate(`{
    const clipboardData = new DataTransfer()
    const bytes = Uint8Array.from(atob('${picture.toString('base64')}'), letter => letter.charCodeAt(0))
    clipboardData.items.add(new File([bytes], 'Screen Shot.png', { type: 'image/png' }))
    document.activeElement.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  }`)
  await chips.getByText('Screen-Shot.png').waitFor()
  await takeScreenshots(page, 'attachments-composer')

  await say('fix pump.ts')
  await expect.poll(() => claude.calls().at(-1)?.message).toContain('fix pump.ts')
  const prompt = claude.calls().at(-1)!.message!
  expect(prompt).toMatch(
    /\n# Nuvro Context Router\n.*drives the pump.*beds\.png.*Water at six\..*-Screen-Shot\.png/s,
  )
  expect(prompt).not.toMatch(/hidden|Attachment: \.env/)

  await say(`See [the notes](${notes})`)
  await chat.getByRole('link', { name: 'the notes' }).last().click()
  await expect.poll(desktop.opened).toEqual([notes])
  await page.getByRole('button', { name: 'Send' }).waitFor()
  await page.reload()
  await chat.getByText('Not sent: Nuvro may not read this file.').waitFor()
  await chat.getByRole('img', { name: 'Screen-Shot.png' }).scrollIntoViewIfNeeded()
  await takeScreenshots(page, 'attachments-sent')
})
