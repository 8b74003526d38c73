import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { type Application, startApplication } from '../../support/application'
import { connectToBrowser, isHost, showsApplication } from '../../support/connect'
import { takeScreenshots } from '../../support/screenshots'
import { PATIENT, processOf } from './desk'

/**
 * Playwright gives a page up for good once it has crashed, so each one that comes back is found anew. A connection
 * that is made in the middle of a navigation never learns the new address: then another one is tried.
 */
function findAnew(app: Application, isIt: (page: Page) => boolean): Promise<Page> {
  return vi.waitFor(async () => {
    const context = await connectToBrowser(app)
    return vi.waitUntil(() => context.pages().find(isIt), 3000)
  }, PATIENT)
}

async function pageAfter(app: Application, crashes: number): Promise<Page> {
  await expect.poll(() => app.telemetry('renderer_gone'), PATIENT).toHaveLength(crashes)
  await expect.poll(app.windows, PATIENT).toEqual(['demo - Nuvro'])
  const page = await findAnew(app, showsApplication)
  await page.getByRole('button', { name: 'Add a folder' }).first().waitFor()
  return page
}

const env = { TARQUEN_CWD: '/x/demo' }

test('a page that is killed comes back twice, and then when it is asked to', async () => {
  const app = await startApplication({ env })
  await app.page.getByRole('button', { name: 'Add a folder' }).first().waitFor()
  app.pressKey('ctrl+t')
  for (const crashes of [0, 1, 2]) process.kill(await processOf(await pageAfter(app, crashes)), 'SIGKILL')

  await expect.poll(app.windows, PATIENT).toEqual(['Nuvro needs to reload'])
  await expect
    .poll(() => app.telemetry('renderer_gone'), PATIENT)
    .toMatchObject([
      { reason: 'killed', reloaded: true, lastTabShortcut: 'Mod+T' },
      { reloaded: true },
      { reloaded: false },
    ])
  const errorPage = await findAnew(app, page => page.url().startsWith('data:'))
  expect(await errorPage.evaluate('typeof tarquen')).toBe('undefined')
  await takeScreenshots(errorPage, 'needs-to-reload')
  app.pressKey('Tab')
  app.pressKey('Return')
  await pageAfter(app, 3)
})

test('a page that hangs is replaced when the person says so', async () => {
  const app = await startApplication({ env })
  await app.page.getByRole('button', { name: 'Add a folder' }).first().waitFor()
  const rendererPid = await processOf(app.page)
  await app.page.evaluate('void setTimeout(() => { for (;;); })')
  await expect.poll(app.windows, { timeout: 60_000 }).toContain('Nuvro is not responding')
  expect(app.telemetry('renderer_unresponsive').at(-1)).toMatchObject({
    rendererPid,
    workingSetKiB: expect.any(Number),
  })

  await expect.poll(() => app.page.context().pages().filter(isHost), PATIENT).toHaveLength(2)
  const question = app.page.context().pages().findLast(isHost)!
  await question.getByRole('button', { name: 'Reload' }).and(question.locator(':focus')).waitFor()
  await question.screenshot({ path: 'test/output/not-responding.png' })
  app.pressKey('Return')
  await pageAfter(app, 1)
  expect(
    app
      .telemetry()
      .filter(({ kind }) => kind.startsWith('renderer_'))
      .slice(-3),
  ).toMatchObject([
    { kind: 'renderer_reload_requested' },
    { kind: 'renderer_replacement_requested' },
    { kind: 'renderer_gone', requestedRecovery: true, reloaded: true },
  ])
})
