/** The application is quit while engines answer the person, and started again. */
import { expect } from 'vitest'
import type { Backend } from '../../src/types'
import type { Application } from './application'
import { person } from './person'

/** Has the person send these words to each of the engines, in a chat of its own in the first project. */
export async function sendInWindow(app: Application, backends: Backend[], words: string): Promise<void> {
  await app.inPage(async (tarquen, backends) => {
    const [project] = await tarquen.listProjects()
    for (const backend of backends) {
      const chat = { id: `cut-${backend}`, title: `Harvest by ${backend}`, createdAt: 1, updatedAt: 1 }
      await tarquen.saveThread({ ...chat, messages: [], projectId: project!.id, backend })
    }
  }, backends)
  await app.page.reload()
  for (const backend of backends) {
    await openChat(app, backend)
    await person(app.page).say(words)
  }
}

/** After the next start that reply can be tried again, and nothing tells of a failure. */
export async function expectReplyCutOff(app: Application, backend: Backend): Promise<void> {
  const saved = await app.inPage(async (tarquen, backend) => {
    const [project] = await tarquen.listProjects()
    return tarquen.loadThread(project!.id, `cut-${backend}`)
  }, backend)
  expect(saved?.messages.map(({ turnOutcome }) => turnOutcome)).toEqual([undefined, undefined])
  await openChat(app, backend)
  await person(app.page).chat.getByText('Stopped before it finished').waitFor()
}

async function openChat({ page }: Application, backend: Backend): Promise<void> {
  const { list } = person(page)
  // A project that is alone starts folded, unless one of its chats is open.
  const [chat, unfold] = [list.getByText(`Harvest by ${backend}`), list.getByTitle('Show threads')]
  await chat.or(unfold).first().waitFor()
  if (await unfold.isVisible()) await unfold.click()
  await chat.click()
  await expect.poll(() => page.title()).toContain(`Harvest by ${backend}`)
}
