import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

/** Measures typing in one terminal while another prints 50 MB. */
export const measure: Measure = screen =>
  withHome(async home => {
    const path = join(home, 'project')
    for (const folder of [path, join(home, '.tarquen')]) mkdirSync(folder, { recursive: true })
    const project = { id: 'p', kind: 'local', name: 'Project', path, addedAt: 1 }
    writeFileSync(join(home, '.tarquen/projects.json'), JSON.stringify([project]))
    writeFileSync(join(path, 'flood'), `${'~'.repeat(99)}\n`.repeat(500_000))
    const { page, stop } = await startApplication(home, screen)
    try {
      const { keys, flood } = await page.evaluate<Awaited<ReturnType<typeof typeBesideFlood>>>(
        `(${typeBesideFlood})()`,
      )
      return [
        { name: 'A key shows in a terminal beside a flood', unit: 'ms', runs: keys, aim: 50 },
        { name: '50 MB arrive in a terminal', unit: 'ms', runs: [flood], aim: 20_000 },
      ]
    } finally {
      await stop()
    }
  })

// The code below runs in the page, and can't use anything else in this file.
declare const tarquen: import('../../../bridge/page').Bridge
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const window: any

async function typeBesideFlood() {
  const { document } = window
  async function until<Found>(find: () => Found): Promise<Found> {
    while (!find()) await new Promise(resolve => window.requestAnimationFrame(resolve))
    return find()
  }
  const shown = () => document.querySelector('.terminal-panel:not([hidden]) .xterm-rows')?.textContent.trim()
  const type = (data: string) =>
    document.activeElement.dispatchEvent(new window.InputEvent('input', { data, inputType: 'insertText' }))

  const printed = { id: '', marks: 0, hasEnded: false }
  tarquen.onTerminalEvent(event => {
    printed.id ||= event.id
    if (event.id !== printed.id) return
    if (event.type === 'exit') printed.hasEnded = true
    else printed.marks += event.data.length - event.data.replaceAll('~', '').length
  })
  ;(await until(() => document.querySelector('button[aria-label="Terminal"]'))).click()
  await until(shown)
  document.querySelector('[aria-label="New terminal tab"]').click()
  await until(() => document.querySelector('#terminal-panel-2 textarea:focus') && shown())

  printed.marks = 0
  const start = performance.now()
  await tarquen.terminalWrite({ id: printed.id, data: 'exec cat flood\n' })
  const keys: number[] = []
  while (!printed.hasEnded) {
    const [before, pressed] = [shown(), performance.now()]
    type(keys.length % 2 ? '\x7f' : 'k')
    await until(() => shown() !== before)
    keys.push(performance.now() - pressed)
  }
  if (printed.marks < 99 * 500_000) throw new Error(`Only ${printed.marks} of the marks have arrived.`)
  return { keys, flood: performance.now() - start }
}
