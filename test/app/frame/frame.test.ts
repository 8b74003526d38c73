import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { startApplication } from '../../support/application'
import { newChat, openVineyard, person } from '../../support/person'
import { desk } from '../windows/desk'

test('keys that lead through a browser lead through the chats', async () => {
  const app = await openVineyard(fakeClaude())
  const { reads, say } = person(app.page)
  await say('one')
  await reads('You said: one')
  for (const [key, title] of [
    ['ctrl+t', 'vineyard - Nuvro'],
    ['ctrl+bracketleft', 'one - vineyard - Nuvro'],
    ['ctrl+2', 'vineyard - Nuvro'],
    ['ctrl+w', 'one - vineyard - Nuvro'],
  ] as const) {
    app.pressKey(key)
    await expect.poll(app.windows).toEqual([title])
  }
})

test('what a person opens as soon as it can be pressed stays open, also where the disk is slow', async () => {
  const { options } = await desk(1400, 900)
  const drafts = join(options.home, '.tarquen/drafts')
  mkdirSync(drafts)
  // It is read for as long as nobody writes.
  execFileSync('mkfifo', [join(drafts, 'slow.json')])
  const { page } = await startApplication(options)
  await page.reload({ waitUntil: 'commit' })
  await person(page).press('Terminal')
  const terminal = page.locator('[data-terminal-pane]')
  await terminal.waitFor()
  // What still comes after the start must leave it open.
  await page.waitForTimeout(700)
  writeFileSync(join(drafts, 'slow.json'), '')
  expect(await terminal.isVisible()).toBe(true)
})

test('a view that fails leaves the others alone, and is there again at the second try', async () => {
  const app = await newChat('Claude')
  const { composer, list, reads, press, say } = person(app.page)
  await say('hello')
  await reads('You said: hello')
  await press('New chat')
  await app.page.evaluate(`
    window.format = Date.prototype.toDateString
    Date.prototype.toDateString = () => { throw new Error('broken') }`)
  await list.getByText('hello').click()
  await reads('This view stopped. Try again.')
  await expect.poll(() => app.telemetry('view_error')).toHaveLength(1)
  await press('New chat')
  await composer.waitFor()
  await list.getByText('hello').click()
  await reads('This view stopped. Try again.')
  await app.page.evaluate('Date.prototype.toDateString = window.format')
  await press('Try again')
  await reads('You said: hello')
})

test('the list of chats can stand at the right', async () => {
  const { inPage, page } = await newChat('Claude')
  const { chat, list } = person(page)
  const [before, listWidth] = [await chat.boundingBox(), (await list.boundingBox())!.width]
  await inPage(tarquen => tarquen.interfaceSet({ parts: { 'workspace-nav': { side: 'right' } } }))
  await expect.poll(() => chat.boundingBox()).toEqual({ ...before, x: 0 })
  expect(await list.boundingBox()).toMatchObject({
    x: before!.x + before!.width - listWidth,
    width: listWidth,
  })
})
