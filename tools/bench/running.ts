/** Starts the application and, for comparison, the bare browser, each for one measurement. */
import { once } from 'node:events'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { findBrowser } from '../../shell/browser/findBrowser'
import { browserSwitches } from '../../shell/browser/switches'
import { startBound } from '../../test/support/boundProcess'
import { type LaunchOptions, launch } from '../../test/support/launch'
import type { Screen } from './measurement'
import { type MeasuredPage, measuredPage } from './page'

export interface Running {
  page: MeasuredPage
  /** The process id of the application's main process, or of the browser. */
  pid: number
  stop(): Promise<unknown>
}

/**
 * Runs `work` with a new home folder. The application can be started there several times, and finds what the start
 * before has left.
 */
export async function withHome<Result>(work: (home: string) => Promise<Result>): Promise<Result> {
  const home = mkdtempSync(join(tmpdir(), 'nuvro-bench-'))
  try {
    return await work(home)
  } finally {
    // The browser's processes may still be writing. Unlike `rmSync`, this reads the folder again if files have been
    // added.
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  }
}

export async function startApplication(
  home: string,
  screen: Screen,
  { script, env }: Pick<LaunchOptions, 'script' | 'env'> = {},
): Promise<Running> {
  const { process, exited } = launch({
    home,
    script,
    env: { ...screen, TARQUEN_BENCH: '1', TARQUEN_START_VIEW: 'chat', ...env },
  })
  const page = await measuredPage(home, 'index.html')
  return {
    page,
    pid: process.pid!,
    stop() {
      process.kill()
      return exited
    },
  }
}

/** Starts a browser with the application's own switches, in a window like the application's. */
export async function startBareBrowser(home: string, screen: Screen): Promise<Running> {
  const emptyPage = join(home, 'empty.html')
  writeFileSync(emptyPage, '<!doctype html><style>html { background: #fffcf7 }</style>')
  const browser = startBound(
    findBrowser()!,
    [
      ...browserSwitches({ platform: process.platform, runsAsRoot: process.getuid?.() === 0 }),
      `--user-data-dir=${join(home, 'profile')}`,
      `--app=${pathToFileURL(emptyPage)}`,
      '--remote-debugging-port=0',
    ],
    { stdio: 'ignore', env: { ...process.env, ...screen, HOME: home } },
  )
  const exited = once(browser, 'exit').then(([code]) => code)
  const page = await measuredPage(home, 'empty.html')
  return {
    page,
    pid: browser.pid!,
    stop() {
      browser.kill()
      return exited
    },
  }
}
