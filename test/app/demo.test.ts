import { expect, test } from 'vitest'
import { layDemoHome } from '../fakes/demo/home'
import { startApplication } from '../support/application'
import { temporaryFolder } from '../support/temporaryFolder'

test('whoever tries the demo is signed in and finds chats', async () => {
  const home = temporaryFolder()
  layDemoHome(home)
  const { inPage } = await startApplication({ home })
  expect(await inPage(tarquen => tarquen.getConfig())).toMatchObject({ signedIn: true })
  const chats = await inPage(async tarquen => {
    const [project] = await tarquen.listProjects()
    const rows = await tarquen.listThreads(project!.id)
    return Promise.all(rows.map(({ id }) => tarquen.loadThread(project!.id, id)))
  })
  // The desks of its teammates come on top of these, some only after the start.
  const plainChats = chats.filter(chat => !chat?.nuvroContext)
  expect(plainChats.map(chat => chat?.messages.length)).toEqual([4, 2, 2])
})
