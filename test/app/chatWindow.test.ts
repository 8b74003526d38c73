import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { fakeCodex } from '../fakes/codex/fakeCodex'
import { startApplication } from '../support/application'
import type { LaunchOptions } from '../support/launch'
import { takeScreenshots } from '../support/screenshots'
import { temporaryFolder } from '../support/temporaryFolder'
import { writtenChat } from '../support/writtenChat'

/** What a person does in a window, and what they read there. */
const person = (page: Page) => ({
  composer: page.getByRole('textbox', { name: 'Message' }),
  chat: page.getByRole('main'),
  list: page.getByRole('navigation', { name: 'Projects and chats' }),
  press: (name: string) => page.getByRole('button', { name }).first().click(),
  async say(words: string) {
    await page.getByRole('textbox', { name: 'Message' }).fill(words)
    await page.keyboard.press('Enter')
  },
  reads: (words: string) => page.getByRole('main').getByText(words, { exact: true }).waitFor(),
})

// With all its pictures this takes a while on a busy computer.
test('from the first folder to the chats of the day before', { timeout: 120_000 }, async () => {
  const env = { ...fakeClaude().env, TARQUEN_FAKE_PICK_DIRECTORY: vineyard() }
  const app = await startApplication({ env })
  const { chat, composer, list, press, reads, say } = person(app.page)

  await app.page.getByRole('heading', { name: 'Begin with a folder' }).waitFor()
  await takeScreenshots(app.page, 'welcome')
  await press('Add a folder')
  await composer.waitFor()
  await expect.poll(app.windows).toEqual(['vineyard - Nuvro'])
  await takeScreenshots(app.page, 'new-chat')

  await say('When do we water the young vines?')
  await reads('You said: When do we water the young vines?')
  await list.getByText('When do we water the young vines?').waitFor()
  await expect.poll(app.windows).toEqual(['When do we water the young vines? - vineyard - Nuvro'])

  await say('does not listen')
  await press('Stop')
  await reads('[stopped by user]')
  await say('works on it')
  await reads('Read 1 file, ran 1 search')
  await chat.getByText('So it went and went').waitFor()
  await takeScreenshots(app.page, 'running-turn')
  await app.page.reload()
  await chat.getByText('Stopped before it finished').waitFor()
  expect(await chat.innerText()).toContain('So it went and went')
  await takeScreenshots(app.page, 'interrupted-turn')
  await press('View receipt')
  await chat.getByText('tarquen.interrupted_turn_receipt.v1').waitFor()
  await press('Hide receipt')
  await press('Retry')
  await press('Stop')
  const drafts = "Object.keys(localStorage).filter(key => key.startsWith('tarquen:active-turn-draft'))"
  await expect.poll(() => app.page.evaluate(drafts)).toEqual([])
  await say('is refused')
  await reads('This reply ended with an error.')
  await takeScreenshots(app.page, 'failed-turn')
  // Whoever is at the end stays there in a window of any size.
  expect(await chat.getByRole('button', { name: 'Jump to latest' }).count()).toBe(0)
  await app.inPage(async (tarquen, chat) => {
    const [project] = await tarquen.listProjects()
    await tarquen.saveThread({ ...chat, projectId: project!.id })
  }, writtenChat)
  await app.quit()

  const later = await startApplication({ home: app.home, env })
  const nextDay = person(later.page)
  await nextDay.press('When do we water the young vines?')
  await nextDay.reads('You said: When do we water the young vines?')
  await nextDay.press(writtenChat.title)
  await nextDay.chat.getByRole('table').waitFor()
  await takeScreenshots(later.page, 'long-answer')
})

test('while a reply runs it can be read, stopped and written after', async () => {
  const { page } = await openVineyard(fakeClaude())
  const { chat, composer, press, reads, say } = person(page)
  const controls = page.getByRole('button', { name: /^(Send|Queue|Stop)$/ })
  const shown = () =>
    controls.evaluateAll(buttons => buttons.map(({ textContent, ariaLabel }) => ariaLabel ?? textContent))
  await say('Red or white? OPTIONS: [Red, White]')
  await chat.getByRole('button', { name: 'Red', exact: true }).click()
  await reads('You said: Red')
  expect(await shown()).toEqual(['Send'])

  // Ten seconds: a slow machine has to get through all of this while it streams.
  await say('streams 20000')
  await chat.getByText('word2000').waitFor()
  expect(await shown()).toEqual(['Queue', 'Stop'])
  await chat.hover()
  await page.mouse.wheel(0, -100_000)
  const read = chat.getByText('You said: Red', { exact: true })
  await read.waitFor()
  await say('Thanks')
  const before = await read.boundingBox()
  await chat.getByText('word4900').waitFor()
  expect(await read.boundingBox()).toEqual(before)
  await press('Jump to latest')
  await reads('You said: Thanks')
  expect(await shown()).toEqual(['Send'])

  const keyboard = await page.context().newCDPSession(page)
  await composer.focus()
  await keyboard.send('Input.imeSetComposition', { text: 'ぶど', selectionStart: 2, selectionEnd: 2 })
  await page.keyboard.press('Enter')
  expect(await composer.inputValue()).toContain('ぶど')
  await keyboard.send('Input.insertText', { text: 'ぶどう' })
  await page.keyboard.press('Enter')
  await reads('You said: ぶどう')
})

test('a command of Codex waits for a yes, and Escape is a no', async () => {
  const { page } = await openVineyard(fakeCodex())
  const { composer, press, reads, say } = person(page)
  await press('Engine')
  await page.getByRole('menuitemradio', { name: 'Codex' }).click()
  await say('runs rm -r vines')
  const decline = page.getByRole('button', { name: 'Decline' })
  await decline.and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Escape')
  await reads('You said decline.')
  await composer.and(page.locator(':focus')).waitFor()
})

test('a view that fails leaves the others alone, and is there again at the second try', async () => {
  const app = await openVineyard(fakeClaude())
  const { list, reads, press, say } = person(app.page)
  await say('hello')
  await reads('You said: hello')
  await press('New chat')
  await app.page.evaluate(`
    window.format = Date.prototype.toDateString
    Date.prototype.toDateString = () => { throw new Error('broken') }`)
  await list.getByText('hello').click()
  await reads('This view stopped. Try again.')
  await expect.poll(() => app.telemetry('view_error')).toHaveLength(1)
  await app.page.evaluate('Date.prototype.toDateString = window.format')
  await press('Try again')
  await reads('You said: hello')
})

test('a chat is written in by one window at a time', async () => {
  const app = await openVineyard(fakeClaude())
  const first = person(app.page)
  await first.say('hello')
  await first.reads('You said: hello')
  await app.inPage(async tarquen => {
    const [project] = await tarquen.listProjects()
    const [chat] = await tarquen.listThreads(project!.id)
    await tarquen.newWindow({ projectId: project!.id, threadId: chat!.id })
  })
  await expect.poll(app.pages).toHaveLength(2)
  const second = person(app.pages()[1]!)
  await second.reads('You said: hello')
  await second.chat.getByText('Another window is working in this chat.').first().waitFor()
  await first.press('New chat')
  await second.say('Mine now')
  await second.reads('You said: Mine now')
})

test('keys that lead through a browser lead through the chats', async () => {
  const app = await openVineyard(fakeClaude())
  const { reads, say } = person(app.page)
  await say('one')
  await reads('You said: one')
  for (const [key, title] of [
    ['ctrl+t', 'vineyard - Nuvro'],
    ['ctrl+bracketleft', 'one - vineyard - Nuvro'],
    ['ctrl+w', 'vineyard - Nuvro'],
    ['ctrl+1', 'one - vineyard - Nuvro'],
  ] as const) {
    app.pressKey(key)
    await expect.poll(app.windows).toEqual([title])
  }
})

test('the list of chats can stand at the right', async () => {
  const { inPage, page } = await openVineyard(fakeClaude())
  const { chat, list } = person(page)
  const [before, listWidth] = [await chat.boundingBox(), (await list.boundingBox())!.width]
  await inPage(tarquen => tarquen.interfaceSet({ parts: { 'workspace-nav': { side: 'right' } } }))
  await expect.poll(() => chat.boundingBox()).toEqual({ ...before, x: 0 })
  expect(await list.boundingBox()).toMatchObject({ x: before!.width, width: listWidth })
})

async function openVineyard({ env }: Pick<LaunchOptions, 'env'>) {
  const app = await startApplication({ env: { ...env, TARQUEN_FAKE_PICK_DIRECTORY: vineyard() } })
  await person(app.page).press('Add a folder')
  await person(app.page).composer.waitFor()
  return app
}

function vineyard(): string {
  const folder = join(temporaryFolder(), 'vineyard')
  mkdirSync(folder)
  return folder
}
