import { startFakeBackend } from '../../../test/fakes/backend/server'
import { layDemoHome } from '../../../test/fakes/demo/home'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const rounds = 7

/**
 * Measures the time from the click in the sidebar to the frame that shows the events, and goes back to the previous
 * view.
 */
const OPEN_AND_LEAVE = `(async () => {
  const frame = () => new Promise(requestAnimationFrame)
  const find = selector => document.querySelector(selector)
  while (!find('[data-sidebar-nav=calendar]')) await frame()
  const began = performance.now()
  find('[data-sidebar-nav=calendar]').click()
  do await frame()
  while (!find('[data-calendar-block]'))
  const took = performance.now() - began
  while (find('[aria-label="Refresh calendar"][aria-busy=true]')) await frame()
  find('[aria-label=Back]').click()
  while (find('[data-calendar-view]')) await frame()
  return took
})()`

/** The first opening saves the calendar. Then the backend is stopped, so the events can only come from the disk. */
export const measure: Measure = screen =>
  withHome(async home => {
    layDemoHome(home)
    const backend = await startFakeBackend()
    const env = { TARQUEN_BACKEND_URL: backend.url, TARQUEN_WORKSPACE_FOLDER: home }
    const { page, stop } = await startApplication(home, screen, { env })
    await page.evaluate(OPEN_AND_LEAVE)
    await backend.close()
    const runs: number[] = []
    for (let round = 0; round < rounds; round++) runs.push(await page.evaluate<number>(OPEN_AND_LEAVE))
    await stop()
    return [{ name: 'The calendar shows its saved events', unit: 'ms', runs, aim: 100 }]
  })
