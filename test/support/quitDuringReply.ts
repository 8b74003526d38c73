/** The application is quit while an engine answers the person, and started again. */
import { expect } from 'vitest'
import type { Backend } from '../../src/types'
import type { Application } from './application'
import { person } from './person'

/** Has the person send these words, in a chat with this engine in the first project. */
export async function sendInWindow(app: Application, backend: Backend, words: string): Promise<void> {
  await app.inPage(async (tarquen, backend) => {
    const [project] = await tarquen.listProjects()
    const chat = { id: 'cut', title: 'Harvest', createdAt: 1, updatedAt: 1, messages: [] }
    await tarquen.saveThread({ ...chat, projectId: project!.id, backend })
  }, backend)
  await app.page.reload()
  await openChat(app)
  await person(app.page).say(words)
}

/** After the next start that reply can be tried again, and nothing tells of a failure. */
export async function expectReplyCutOff(app: Application): Promise<void> {
  const saved = await app.inPage(async tarquen => {
    const [project] = await tarquen.listProjects()
    return tarquen.loadThread(project!.id, 'cut')
  })
  expect(saved?.messages.map(({ turnOutcome }) => turnOutcome)).toEqual([undefined, undefined])
  await openChat(app)
  await person(app.page).chat.getByText('Stopped before it finished').waitFor()
}

async function openChat({ page }: Application): Promise<void> {
  const { list } = person(page)
  // A project that is alone starts folded, unless one of its chats is open.
  const [chat, unfold] = [list.getByText('Harvest'), list.getByTitle('Show threads')]
  await chat.or(unfold).first().waitFor()
  if (await unfold.isVisible()) await unfold.click()
  await chat.click()
  await expect.poll(() => page.title()).toContain('Harvest')
}
