import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const rounds = 7

/** Measures the time from the key press to the frame that shows the rows. */
const OPEN_AND_CLOSE = `(async () => {
  const frame = () => new Promise(requestAnimationFrame)
  const find = selector => document.querySelector(selector)
  const press = (selector, key) => find(selector).dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  const [button, row] = ['[aria-label^="Engine:"]', '[role=menuitemradio]']
  while (!find(button)) await frame()
  const began = performance.now()
  press(button, 'ArrowDown')
  do await frame()
  while (!find(row))
  const took = performance.now() - began
  press(row, 'Escape')
  while (find(row)) await frame()
  return took
})()`

/**
 * The picker must open with what the window already knows. The engines here would delay it, and leave a trace if they
 * were run.
 */
export const measure: Measure = screen =>
  withHome(async home => {
    const [program, trace, garden] = [join(home, 'codex'), join(home, 'was-started'), join(home, 'garden')]
    for (const folder of [garden, join(home, '.tarquen')]) mkdirSync(folder, { recursive: true })
    const project = { id: 'p', kind: 'local', name: 'Garden', path: garden, addedAt: 1 }
    writeFileSync(join(home, '.tarquen/projects.json'), JSON.stringify([project]))
    writeFileSync(program, `#!/bin/sh\ntouch '${trace}'\nexec sleep 30\n`, { mode: 0o755 })
    // Codex is given only by name, so that nobody knows yet whether it is installed.
    const env = {
      TARQUEN_CLAUDE_BIN: program,
      TARQUEN_CODEX_BIN: 'codex',
      PATH: `${home}:${process.env.PATH}`,
    }

    const { page, stop } = await startApplication(home, screen, { env })
    const runs: number[] = []
    for (let round = 0; round < rounds; round++) runs.push(await page.evaluate<number>(OPEN_AND_CLOSE))
    await stop()
    if (existsSync(trace)) throw new Error('Opening the picker has started an engine.')
    return [{ name: 'Opening the engine picker', unit: 'ms', runs, aim: 50 }]
  })
