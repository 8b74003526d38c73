/** What goes on in a window that is left alone after each of its views was opened once. */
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

/** What the opening of the views has set off is over by then. */
const settleMs = MINUTE_MS / 2
const sampleMs = MINUTE_MS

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
      await page.evaluate(`(${openEveryView})()`)
      await pause(settleMs)
      const [asked, ran] = [requests.length, started().length]
      if (asked === 0 || ran === 0)
        throw new Error(`opening all views took ${asked} requests, ${ran} programs`)
      await pause(sampleMs)
      return [
        line('Requests in a quiet hour', 'requests', requests.slice(asked)),
        line('Programs started in it', 'programs', started().slice(ran)),
      ]
    } finally {
      unsubscribe('http.server.request.start', heard)
      await stop()
    }
  })

function line(name: string, unit: 'requests' | 'programs', what: string[]) {
  const often = sortedBy([...groupBy(what, each => each).values()], same => -same.length).slice(0, 12)
  const named = often.map(same => `${same.length} × ${same[0]}`).join(', ')
  return {
    name: named ? `${name} (${named} in ${sampleMs / 1000} seconds)` : name,
    unit,
    runs: [what.length * (HOUR_MS / sampleMs)],
    aim: 60,
  }
}

/** A module that makes Node.js write down each program that it starts. */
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

// Runs in the page, and can use nothing else of this file.
// biome-ignore lint/suspicious/noExplicitAny: tools are compiled without the types of a page
declare const document: any

async function openEveryView() {
  const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  const items = () => [...document.querySelectorAll('[data-surface-switcher-menu] button')]
  for (let place = 0, views = 1; place < views; place++) {
    // It closes again when the window loses the focus.
    while (items().length === 0) {
      document.querySelector('[data-surface-switcher]')?.click()
      await wait(300)
    }
    views = items().length
    items()[place].click()
    await wait(2000)
  }
}
