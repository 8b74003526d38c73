import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { holderOf } from '../../../shell/browser/profile'
import { launchForTest } from '../../support/application'
import { isHost } from '../../support/connect'
import { desk, PATIENT, processOf } from './desk'

test('windows come back when their host, the browser or the application is killed', async () => {
  const { options, start, save, saved, shown } = await desk(1600, 1000)
  const chats = ['Barrels', 'Frost']
  const windows = chats.map((threadId, at) => ({
    bounds: { x: 100 + 400 * at, y: 50 + 100 * at, width: 900, height: 700 },
    projectId: 'vineyard',
    threadId,
  }))
  async function areBack() {
    await expect.poll(() => shown().sort(), PATIENT).toEqual(chats.map(chat => `${chat} - vineyard - Nuvro`))
    await expect.poll(saved, PATIENT).toMatchObject(windows)
  }
  save(windows)
  const app = await start()
  await areBack()

  // A window that comes back is the front one, and must have been it before.
  const host = await vi.waitUntil(async () => {
    for (const page of app.page.context().pages())
      if (isHost(page) && (await page.title()).includes('Frost')) return page
  }, PATIENT)
  process.kill(await processOf(host), 'SIGKILL')
  await expect
    .poll(() => app.telemetry('renderer_gone'), PATIENT)
    .toMatchObject([{ reason: 'killed', reloaded: true }])
  // It closes once the window in its place is there.
  await expect.poll(() => host.isClosed(), PATIENT).toBe(true)
  await areBack()

  process.kill(holderOf(join(app.home, 'data/Browser'))!, 'SIGKILL')
  expect(await app.exited).toBe(0)
  const next = launchForTest(options)
  await areBack()
  next.process.kill('SIGKILL')
  await next.exited
  launchForTest(options)
  await areBack()
})
