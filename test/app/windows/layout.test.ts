import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { launchForTest } from '../../support/application'
import { desk, openChat, PATIENT, tabsOf } from './desk'

test('a window comes back where it was, with its tabs and unsent words', async () => {
  const { start, saved, xdotool, frontTitle } = await desk(1512, 969, { barHeight: 25 })
  const app = await start()
  const { page } = app
  await page.getByTitle('Show threads').click()
  await openChat(page, 'Frost')
  await openChat(page, 'Barrels')
  await page.locator('[data-chrome-tab]').last().dblclick()
  await page.getByRole('textbox', { name: 'Tab name' }).fill('Oak')
  await page.keyboard.press('Enter')
  await expect.poll(frontTitle).toBe('Oak - vineyard - Nuvro')
  await expect
    .poll(saved, PATIENT)
    .toMatchObject([{ bounds: { x: 61, y: 63, width: 1391, height: 868 }, threadId: 'Barrels' }])
  await page.getByRole('textbox', { name: 'Message' }).fill('Order two more')
  await page.reload()
  await expect.poll(() => tabsOf(page), PATIENT).toEqual(['Frost', 'Oak'])

  xdotool('getactivewindow', 'windowsize', 1100, 700, 'windowmove', 200, 150)
  const moved = { x: 200, y: 150, width: 1100, height: 700 }
  await expect.poll(saved, PATIENT).toMatchObject([{ bounds: moved }])
  app.process.kill('SIGKILL')
  await app.exited

  const again = await start()
  await expect.poll(() => tabsOf(again.page), PATIENT).toEqual(expect.arrayContaining(['Frost', 'Oak']))
  expect(await again.inPage(tarquen => tarquen.windowTarget)).toBeNull()
  await again.page.locator('[data-chrome-tab]', { hasText: 'Oak' }).click()
  await expect
    .poll(() => again.page.getByRole('textbox', { name: 'Message' }).inputValue())
    .toBe('Order two more')
  await again.quit()
  expect(saved()).toMatchObject([{ bounds: moved }])
})

test('of ten saved windows one opens, and seven more after its load', async () => {
  const { options, save, saved, shown } = await desk(1512, 944)
  const windows = Array.from({ length: 10 }, (_, at) => ({
    bounds: { x: 30 * at, y: 20 * at, width: 800, height: 600 },
    projectId: 'vineyard',
    threadId: at === 1 ? 'Frost' : '',
    ...(at === 2 && { maximized: true }),
  }))
  save([{ bounds: { x: 0, y: 0, width: 199, height: 600 } }, 'no window', ...windows])
  const trace = join(options.home, 'trace.jsonl')
  const app = launchForTest({ ...options, env: { ...options.env, TARQUEN_LAUNCH_TRACE_PATH: trace } })
  const titles = [...Array(7).fill('vineyard - Nuvro'), 'Frost - vineyard - Nuvro']
  await expect.poll(() => shown().sort(), { timeout: 200_000, interval: 1000 }).toEqual(titles.sort())
  const steps = readFileSync(trace, 'utf8').match(/create-window-start|did-finish-load/g)
  expect(steps?.slice(0, 3)).toEqual(['create-window-start', 'did-finish-load', 'create-window-start'])
  app.process.kill('SIGTERM')
  await app.exited
  expect(saved()).toMatchObject(windows.slice(0, 8))
})
