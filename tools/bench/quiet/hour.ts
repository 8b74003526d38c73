/** Measures what happens while nobody uses a window, in views that look for news, after each view was opened once. */
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { readFileSync, writeFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { HOUR_MS, MINUTE_MS } from '../../../src/lib/base/durations'
import { groupBy, sortedBy } from '../../../src/lib/base/lists'
import { startDemo } from '../../../test/fakes/demo/start'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

/** After this long, everything that opening the views has started is over. */
const settleMs = MINUTE_MS / 2
const sampleMs = MINUTE_MS
const leftOpen = ['Team', 'Inbox', 'Element']

export const measure: Measure = screen =>
  withHome(async home => {
    const requests: string[] = []
    const heard = (message: unknown) => {
      const { method, url = '' } = (message as { request: IncomingMessage }).request
      requests.push(`${method} ${url.split('?')[0]}`)
    }
    const log = join(home, 'started.log')
    writeFileSync(log, '')
    const started = () => readFileSync(log, 'utf8').split('\n').filter(Boolean)
    const { page, stop } = await startApplication(home, screen, {
      env: { ...(await startDemo(home)), NODE_OPTIONS: `--require ${noting(home, log)}` },
    })
    subscribe('http.server.request.start', heard)
    try {
      await page.evaluate(`(${openViews})()`)
      const asked: string[] = []
      const ran: string[] = []
      for (const view of leftOpen) {
        await page.evaluate(`(${openViews})('${view}')`)
        await pause(settleMs)
        const before = { asked: requests.length, ran: started().length }
        if (before.asked === 0 || before.ran === 0)
          throw new Error(`opening all views took ${before.asked} requests, ${before.ran} programs`)
        await pause(sampleMs)
        asked.push(...requests.slice(before.asked))
        ran.push(...started().slice(before.ran))
      }
      return [
        line('Requests in a quiet hour', 'requests', asked),
        line('Programs started in it', 'programs', ran),
      ]
    } finally {
      unsubscribe('http.server.request.start', heard)
      await stop()
    }
  })

function line(name: string, unit: 'requests' | 'programs', what: string[]) {
  const sampledMs = sampleMs * leftOpen.length
  const often = sortedBy([...groupBy(what, each => each).values()], same => -same.length).slice(0, 12)
  const named = often.map(same => `${same.length} × ${same[0]}`).join(', ')
  return {
    name: named ? `${name} (${named} in ${sampledMs / 1000} seconds)` : name,
    unit,
    runs: [what.length * (HOUR_MS / sampledMs)],
    aim: 60,
  }
}

/** Writes a module with which Node.js records each program that it starts. */
function noting(home: string, log: string): string {
  const file = join(home, 'noteStarted.cjs')
  writeFileSync(
    file,
    `const { ChildProcess } = require('node:child_process')
const { spawn } = ChildProcess.prototype
ChildProcess.prototype.spawn = function (options) {
  const words = [options.file, ...(options.args ?? []).slice(1)].map(word => word.split('/').at(-1))
  require('node:fs').appendFileSync(${JSON.stringify(log)}, words.join(' ').slice(0, 80).replaceAll('\\n', ' ') + '\\n')
  return spawn.call(this, options)
}`,
  )
  return file
}

// The code below runs in the page, and can't use anything else in this file.
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const document: any

/** Opens every view in turn, or only the one with this name. */
async function openViews(name?: string) {
  const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  const items = () => [...document.querySelectorAll('[data-surface-switcher-menu] button')]
  for (let index = 0, views = 1; index < views; index++) {
    // The menu closes again if the window loses the focus.
    while (items().length === 0) {
      document.querySelector('[data-surface-switcher]')?.click()
      await wait(300)
    }
    views = name ? 1 : items().length
    const named = items().find(({ textContent }) => textContent === name)
    ;(named ?? items()[index]).click()
    await wait(2000)
  }
}
