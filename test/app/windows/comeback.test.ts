import { join } from 'node:path'
import { expect, test } from 'vitest'
import { holderOf } from '../../../shell/browser/profile'
import { launchForTest } from '../../support/application'
import { isHost } from '../../support/connect'
import { desk, openChat, PATIENT, processOf } from './desk'

test('windows come back when their host, the browser or the application is killed', {
  timeout: 240_000,
}, async () => {
  const { options, start, saved, shown } = await desk(1600, 1000)
  const titles = ['Barrels - vineyard - Nuvro', 'Frost - vineyard - Nuvro']
  const bothShown = () => expect.poll(() => shown().sort(), PATIENT).toEqual(titles)
  const app = await start()
  await app.page.getByTitle('Show threads').click()
  await openChat(app.page, 'Frost')
  await app.inPage(tarquen => tarquen.newWindow({ projectId: 'vineyard', threadId: 'Barrels' }))
  await bothShown()
  await expect.poll(saved, PATIENT).toHaveLength(2)
  const places = saved().map(({ bounds }) => bounds)

  const hosts = app.page.context().pages().filter(isHost)
  process.kill(await processOf(hosts.at(-1)!), 'SIGKILL')
  await expect
    .poll(() => app.telemetry('renderer_gone'), PATIENT)
    .toMatchObject([{ reason: 'killed', reloaded: true }])
  await bothShown()
  await expect.poll(() => saved().map(({ bounds }) => bounds), PATIENT).toEqual(places)

  process.kill(holderOf(join(app.home, 'data/Browser'))!, 'SIGKILL')
  expect(await app.exited).toBe(0)
  const next = launchForTest(options)
  await bothShown()
  next.process.kill('SIGKILL')
  await next.exited
  launchForTest(options)
  await bothShown()
})
