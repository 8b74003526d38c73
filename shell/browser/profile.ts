/** The browser's profile folder: what has to be in it, and what must not be, before a browser starts there. */
import { existsSync, mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createConnection } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { outputOf } from '../command'

/**
 * With this setting, the browser looks up no names and opens no connections ahead of a request. Otherwise a document in
 * a frame whose content policy allows no connections could still tell the internet that it is open.
 */
const NO_PREPARATIONS = 2

/** Settings that turn off what the browser would offer by itself over the application's pages. */
const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  download_bubble: { partial_view_enabled: false },
  net: { network_prediction_options: NO_PREPARATIONS },
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
}

/** How long a browser whose application has gone may take to leave the folder. */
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
    // If the settings can't be read, the browser deals with them itself.
  }
}

interface Preferences {
  browser?: { app_window_placement?: Record<string, Place> }
  net?: { network_prediction_options?: number }
}

/**
 * Mends the place that the browser has saved for a plain window. The browser splits the window's address at its dots
 * and never finds the place again. Under the whole address it does, and the first window opens there instead of jumping
 * from a corner.
 */
function mendLastPlace({ browser }: Preferences): boolean {
  const split = Object.entries(browser?.app_window_placement ?? {}).find(([, place]) => !('left' in place))
  if (split) browser!.app_window_placement = Object.fromEntries([whole(split)])
  return split !== undefined
}

/** Profiles of earlier versions lack this setting. */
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

/** A switch that every browser has which an application drives. Such a browser ends with its application. */
export const DRIVEN = '--remote-debugging-pipe'

/** The socket on which a browser listens while it works on the folder. Windows has none. */
const lineTo = (folder: string) => join(folder, 'SingletonSocket')
/** A link that names the computer and the browser's process. It stays if both have gone. */
const lockOf = (folder: string) => join(folder, 'SingletonLock')

/** Returns the process id of the browser that works on the folder, if any. */
export function holderOf(folder: string): number | undefined {
  try {
    return Number(/\d+$/.exec(readlinkSync(lockOf(folder)))?.[0]) || undefined
  } catch {
    return undefined
  }
}

/**
 * Waits until no other browser works on the folder, because ours would hand over to it and quit. After a crash of the
 * application, its browser needs a moment to end. A browser that somebody started by itself, such as from an icon that
 * it has made for the host app, would stay for ever, and is told to end.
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
  // The lock names the computer, which may have got another name since a crash. Then the browser would take it for
  // another computer, and ask instead of starting.
  if ((await commandOfHolder(folder)) === '') rmSync(lockOf(folder), { force: true })
}

async function endStranger(folder: string): Promise<void> {
  const command = await commandOfHolder(folder)
  if (!command || command.includes(DRIVEN)) return
  try {
    process.kill(holderOf(folder)!, 'SIGTERM')
  } catch {
    // The browser has just ended by itself.
  }
}

/**
 * Returns the command line of the browser that works on the folder. Empty if it has ended: its id may belong to another
 * program by now. Undefined if the system doesn't tell.
 */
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
