import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { startApplication } from '../support/application'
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
  expect(app.windows()).toEqual(['vineyard - Nuvro'])
  await takeScreenshots(app.page, 'new-chat')

  await say('When do we water the young vines?')
  await reads('You said: When do we water the young vines?')
  await list.getByText('When do we water the young vines?').waitFor()
  expect(app.windows()).toEqual(['When do we water the young vines? - vineyard - Nuvro'])

  await say('does not listen')
  await press('Stop')
  await reads('[stopped by user]')
  await say('works on it')
  await chat.getByText('So it went and went').waitFor()
  await takeScreenshots(app.page, 'running-turn')
  await app.page.reload()
  await chat.getByText('Stopped before it finished').waitFor()
  expect(await chat.innerText()).toContain('So it went and went')
  await takeScreenshots(app.page, 'interrupted-turn')
  await say('is refused')
  await reads('This reply ended with an error.')
  await takeScreenshots(app.page, 'failed-turn')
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

test('keys that lead through a browser lead through the chats', async () => {
  const env = { ...fakeClaude().env, TARQUEN_FAKE_PICK_DIRECTORY: vineyard() }
  const app = await startApplication({ env })
  const { composer, press, reads, say } = person(app.page)
  await press('Add a folder')
  await composer.waitFor()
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

function vineyard(): string {
  const folder = join(temporaryFolder(), 'vineyard')
  mkdirSync(folder)
  return folder
}
