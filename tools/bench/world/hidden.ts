import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { sum } from '../../../src/lib/base/statistics'
import { minimiseWindow } from '../../../test/support/display'
import { processesOf } from '../../../test/support/launch'
import type { Measure, Measurement, Screen } from '../measurement'
import { processorMs } from '../processor'
import { startApplication, withHome } from '../running'

/** After this long, the work that waits for the first paint is over. */
const SETTLE_MS = 15_000
const ROUND_MS = 5000

interface View {
  startView: string
  opener?: string
  shown: string
}

const CHAT: View = { startView: 'chat', shown: 'main' }
const SHOWPIECES: Record<string, View> = {
  'The orb': { startView: 'dovuvuru', shown: '.orb-lava' },
  'The world': { startView: '', opener: '[data-sidebar-nav="world"]', shown: '.world-portrait' },
}

/**
 * Measures what all processes use while the window is minimised, compared with an empty chat, because the browser is
 * never completely idle.
 */
export const measure: Measure = async screen => {
  if (process.platform !== 'linux') return []
  const runsOf = (view: View) => withHome(home => whileHidden(home, screen, view))
  const bare = { name: 'an empty chat', runs: await runsOf(CHAT) }
  const measurements: Measurement[] = []
  for (const [name, view] of Object.entries(SHOWPIECES))
    measurements.push({ name: `${name}, minimised`, unit: '%', runs: await runsOf(view), bare, aim: 1.25 })
  return measurements
}

async function whileHidden(
  home: string,
  screen: Screen,
  { startView, opener, shown }: View,
): Promise<number[]> {
  const path = join(home, 'garden')
  for (const folder of [join(home, '.tarquen'), join(path, 'nuvro/team/ada')])
    mkdirSync(folder, { recursive: true })
  writeFileSync(join(path, 'nuvro/team/ada/MEMBER.md'), 'A teammate')
  writeFileSync(
    join(home, '.tarquen/projects.json'),
    JSON.stringify([{ id: 'garden', kind: 'local', name: 'Garden', path, addedAt: 1 }]),
  )
  const { page, stop } = await startApplication(home, screen, { env: { TARQUEN_START_VIEW: startView } })
  async function until(condition: string): Promise<void> {
    for (let tries = 0; !(await page.evaluate(`Boolean(${condition})`)); tries++) {
      if (tries > 300) throw new Error(`It never came true: ${condition}`)
      await pause(100)
    }
  }
  try {
    if (opener) {
      await until(`document.querySelector('${opener}')`)
      await page.evaluate(`document.querySelector('${opener}').click()`)
    }
    await until(`document.querySelector('${shown}')`)
    minimiseWindow({ env: screen })
    await until('document.hidden')
    await pause(SETTLE_MS)
    const pids = processesOf(home).map(({ pid }) => pid)
    const taken = () => sum(pids.map(processorMs))
    const runs: number[] = []
    while (runs.length < 3) {
      const before = taken()
      await pause(ROUND_MS)
      runs.push(((taken() - before) / ROUND_MS) * 100)
    }
    return runs
  } finally {
    await stop()
  }
}
