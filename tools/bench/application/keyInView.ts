import { setTimeout as pause } from 'node:timers/promises'
import { pressKey } from '../../../test/support/display'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const keys = 30

/** Measures the time from the system's report of a key press to the frame that shows the letter. */
export const measure: Measure = screen =>
  withHome(async home => {
    const { page, stop } = await startApplication(home, screen)
    // The welcome screen takes the focus when it appears.
    await pause(3000)
    await page.evaluate(`globalThis.times = []
      const field = document.body.appendChild(document.createElement('input'))
      field.style = 'position: fixed; inset: 0 auto auto 0'
      field.onkeydown = ({ timeStamp }) =>
        requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)))
      field.focus()`)
    for (let key = 0; key < keys; key++) {
      pressKey({ env: screen }, 'x')
      await pause(70)
    }
    const runs = await page.evaluate<number[]>('times')
    await stop()
    return [{ name: 'A key in a view to its picture', unit: 'ms', runs, aim: 16 }]
  })
