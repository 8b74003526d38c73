/** The browser's profile folder: what has to lie in it, and be gone from it, before a browser starts there. */
import { existsSync, mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createConnection } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { outputOf } from '../command'

/**
 * It looks up and reaches no server ahead of a request. In a frame whose content policy allows none, a document could
 * still tell the internet that it is open.
 */
const NO_PREPARATIONS = 2

/** What the browser would otherwise offer on its own over the application's pages. */
const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  download_bubble: { partial_view_enabled: false },
  net: { network_prediction_options: NO_PREPARATIONS },
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
}

/** How long a browser that lost its application may take to leave the folder. */
const PATIENCE_MS = 10_000

export function prepareProfile(folder: string): void {
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 })
  const preferences = join(folder, 'Default', 'Preferences')
  if (existsSync(preferences)) mend(preferences)
  else writeFileSync(preferences, JSON.stringify(PREFERENCES))
}

function mend(file: string): void {
  try {
    const preferences = JSON.parse(readFileSync(file, 'utf8'))
    const isMended = [mendLastPlace(preferences), stopPreparations(preferences)].includes(true)
    if (!isMended) return
    writeFileSync(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 })
    renameSync(`${file}.new`, file)
  } catch {
    // One that can't be read is left to the browser.
  }
}

interface Preferences {
  browser?: { app_window_placement?: Record<string, Place> }
  net?: { network_prediction_options?: number }
}

/**
 * The browser writes down where a window closed, but splits a plain window's address at its dots and never finds the place again.
 * Under the whole path it does, and the first window opens there instead of jumping from a corner.
 */
function mendLastPlace({ browser }: Preferences): boolean {
  const split = Object.entries(browser?.app_window_placement ?? {}).find(([, place]) => !('left' in place))
  if (split) browser!.app_window_placement = Object.fromEntries([whole(split)])
  return split !== undefined
}

/** Profiles of earlier versions lack it. */
function stopPreparations(preferences: Preferences): boolean {
  if (preferences.net?.network_prediction_options === NO_PREPARATIONS) return false
  preferences.net = { ...preferences.net, network_prediction_options: NO_PREPARATIONS }
  return true
}

type Place = { left: number } | { [restOfPath: string]: Place }

function whole([path, place]: [string, Place]): [string, Place] {
  if ('left' in place) return [path, place]
  const [rest, inner] = Object.entries(place)[0]!
  return whole([`${path}.${rest}`, inner])
}

/** The switch of every browser that an application drives. It ends with its application. */
export const DRIVEN = '--remote-debugging-pipe'

/** A browser listens here for as long as it works on the folder, except on Windows. */
const lineTo = (folder: string) => join(folder, 'SingletonSocket')
/** It names the computer and the browser, also after both have gone. */
const lockOf = (folder: string) => join(folder, 'SingletonLock')

/** The browser that works on it, or nothing. */
export function holderOf(folder: string): number | undefined {
  try {
    return Number(/\d+$/.exec(readlinkSync(lockOf(folder)))?.[0]) || undefined
  } catch {
    return undefined
  }
}

/**
 * Started while another browser works on the folder, ours would hand over to it and leave. After a crash of the
 * application its browser needs a moment to end. One that somebody started by itself, such as from an icon that it has
 * made for the host app, would stay for ever, and is told to end.
 */
export async function earlierBrowserGone(folder: string): Promise<void> {
  if (!holderOf(folder)) return
  const deadline = Date.now() + PATIENCE_MS
  let isTold = false
  while (Date.now() < deadline && (await listens(lineTo(folder)))) {
    if (!isTold) await endStranger(folder)
    isTold = true
    await sleep(30)
  }
  // After a crash the computer may have another name. The browser would take it for another one, and ask instead of starting.
  if ((await commandOfHolder(folder)) === '') rmSync(lockOf(folder), { force: true })
}

async function endStranger(folder: string): Promise<void> {
  const command = await commandOfHolder(folder)
  if (!command || command.includes(DRIVEN)) return
  try {
    process.kill(holderOf(folder)!, 'SIGTERM')
  } catch {
    // It has just ended by itself.
  }
}

/** Empty when it has gone: its id may be another program's by now. Nothing where the system doesn't tell. */
async function commandOfHolder(folder: string): Promise<string | undefined> {
  const args = ['-ww', '-p', `${holderOf(folder)}`, '-o', 'command=']
  try {
    const command = await outputOf({ program: 'ps', args })
    return command.includes(folder) ? command : ''
  } catch (error) {
    const NO_SUCH_PROCESS = 1
    return (error as { code?: unknown }).code === NO_SUCH_PROCESS ? '' : undefined
  }
}

function listens(path: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = createConnection(path)
    socket.on('error', () => resolve(false))
    socket.on('connect', () => {
      socket.destroy()
      resolve(true)
    })
  })
}
