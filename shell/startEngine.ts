/**
 * The one browser of this process. The main entry starts it early, so that it comes up while the application's
 * modules still load; switches and folders set by then apply.
 */
import { accessSync, constants } from 'node:fs'
import { tmpdir } from 'node:os'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { type Engine, launchEngine, type WindowLook } from './browser/engine'
import { appendedSwitches } from './commandLine'
import { isHiddenCopy } from './hiddenCopy'
import { keepBrowser, ownBrowser } from './ownBrowser'
import { getPath } from './paths'
import { profileFolder } from './profileFolder'

type Preparation = (engine: Engine) => Promise<unknown>

const groundwork: (() => Promise<unknown>)[] = []
const preparations: Preparation[] = []
let engine: Promise<Engine> | undefined
let firstPrepared = () => {}

/** Settles once, when the first browser stands and everything that had to be known of it is. */
export const engineStarted = new Promise<void>(resolve => {
  firstPrepared = resolve
})

/**
 * What must be known before the application counts as ready, because its answers are given at once afterwards (the
 * displays, the system's look). The steps run side by side as soon as the browser stands, and again for the next one
 * when it had to be started anew.
 */
export function beforeReady(prepare: Preparation): void {
  preparations.push(prepare)
}

/** The same for what needs no browser. It is made while the first one comes up and this process has nothing to do. */
export function whileStarting(prepare: () => Promise<unknown>): void {
  groundwork.push(prepare)
}

/**
 * `firstWindow` is what the person sees until the application's first page is there. Fails when there is no browser
 * or it doesn't start: the application never becomes ready then, and the main entry has to say so.
 */
export async function startEngine(firstWindow?: WindowLook): Promise<void> {
  avoidUnusableTemp()
  const starting = launchEngine({
    program: ownBrowser(),
    profileFolder: profileFolder(getPath('userData')),
    headless: isHiddenCopy(),
    hosted: process.env.TARQUEN_PLAIN_WINDOWS !== '1',
    switches: appendedSwitches(),
    firstWindow,
  })
  engine = starting
  // The browser is on its way by the next turn.
  const ground = nextTurn().then(() => Promise.all(groundwork.map(prepare => prepare())))
  const running = await starting
  keepBrowser()
  void running.closed.then(() => {
    if (engine === starting) engine = undefined
  })
  await Promise.all([ground, ...preparations.map(prepare => prepare(running))])
  firstPrepared()
}

/** The running browser; started when there is none. */
export function runningEngine(): Promise<Engine> {
  // Who waits for the engine below gets the failure.
  if (!engine) startEngine().catch(() => {})
  return engine!
}

/** The browser when one is running, for what is no reason to start it. */
export const engineInUse = (): Promise<Engine> | undefined => engine

/** The browser doesn't start without a temporary folder. Where the named one is of no use, the system's serves. */
function avoidUnusableTemp() {
  try {
    accessSync(tmpdir(), constants.W_OK)
  } catch {
    delete process.env.TMPDIR
  }
}
