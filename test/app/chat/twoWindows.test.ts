import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { openVineyard, person } from '../../support/person'

test('a chat is written in by one window at a time, and leaves both when it is deleted', async () => {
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

  const [, page] = app.pages()
  await second.list.getByText('hello').click({ button: 'right' })
  await page!.getByRole('menuitem', { name: 'Delete' }).click()
  await page!.getByRole('button', { name: 'Delete', exact: true }).click()
  // Nobody has touched that window.
  await first.list.getByText('hello').waitFor({ state: 'detached' })
})
