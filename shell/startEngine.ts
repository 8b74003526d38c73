/**
 * The only browser of this process. The main entry starts it early, so that it starts while the application's modules
 * still load. Only switches and folders that are set before that have an effect.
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

/** Settles once, when the first browser runs and all preparations are done. */
export const engineStarted = new Promise<void>(resolve => {
  firstPrepared = resolve
})

/**
 * Adds a step that must be done before the application counts as ready, because its results (the displays, the system's
 * look) are needed right afterwards. The steps run side by side as soon as the browser runs, and again if another one
 * has to be started.
 */
export function beforeReady(prepare: Preparation): void {
  preparations.push(prepare)
}

/**
 * Adds such a step that needs no browser. It runs while the first browser starts and this process has nothing else to
 * do.
 */
export function whileStarting(prepare: () => Promise<unknown>): void {
  groundwork.push(prepare)
}

/**
 * Starts the browser. `firstWindow` is what the person sees until the application's first page is there. Fails if there
 * is no browser or it doesn't start: then the application never becomes ready, and the main entry has to report it.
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
  // By the next turn of the event loop, the browser is starting.
  const ground = nextTurn().then(() => Promise.all(groundwork.map(prepare => prepare())))
  const running = await starting
  keepBrowser()
  void running.closed.then(() => {
    if (engine === starting) engine = undefined
  })
  await Promise.all([ground, ...preparations.map(prepare => prepare(running))])
  firstPrepared()
}

/** Returns the running browser, or starts one. */
export function runningEngine(): Promise<Engine> {
  // The caller gets the failure from `engine` below.
  if (!engine) startEngine().catch(() => {})
  return engine!
}

/** Returns the browser only if one is running. */
export const engineInUse = (): Promise<Engine> | undefined => engine

/**
 * Makes the browser use the system's temporary folder if it can't write to the one in `TMPDIR`: without any, it doesn't
 * start.
 */
function avoidUnusableTemp() {
  try {
    accessSync(tmpdir(), constants.W_OK)
  } catch {
    delete process.env.TMPDIR
  }
}
