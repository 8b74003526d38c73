/**
 * Finds the Chromium-family browser on the person's machine. `TARQUEN_BROWSER_BIN` names one outright. Otherwise it is
 * the browser used before, or the first one found on PATH, then in the places where the systems install it. A browser
 * from a snap comes last. This is plain JavaScript and imports nothing of ours: `npm start` looks for the browser
 * before it installs or builds anything.
 */
import { accessSync, closeSync, constants, openSync, readSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
  'brave',
]

/**
 * The browsers' names on a Mac. A Mac can't tell our Google Chrome from the person's own, and may hand either what is
 * meant for the other.
 */
const MAC_APPS = ['Chromium', 'Google Chrome', 'Microsoft Edge', 'Brave Browser']

const WINDOWS_PROGRAMS = [
  'Google/Chrome/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
  'Chromium/Application/chrome.exe',
  'BraveSoftware/Brave-Browser/Application/brave.exe',
]

/**
 * @typedef {object} Machine
 * @property {NodeJS.ProcessEnv} env
 * @property {NodeJS.Platform} platform
 * @property {string} earlier
 * @property {(file: string) => boolean} canRun
 * @property {(file: string) => string | undefined} snapOf
 */

/**
 * Returns the browser's program file, or undefined if the machine has none.
 * @param {Partial<Machine>} machine
 * @returns {string | undefined}
 */
export function findBrowser({
  env = process.env,
  platform = process.platform,
  earlier = '',
  canRun = isExecutable,
  snapOf = snapBehind,
} = {}) {
  const named = env.TARQUEN_BROWSER_BIN?.trim()
  if (named) return named
  if (earlier && canRun(earlier)) return earlier
  const all = places(env, platform)
  return (
    all.find(file => canRun(file) && !snapOf(file)) ??
    // Ubuntu's own command exists even without its snap, and then only says that the snap is missing.
    all.find(file => canRun(file) && canRun(`/snap/bin/${snapOf(file)}`))
  )
}

/**
 * Returns the name of the snap that the program comes from, if any. A browser from a snap can't access hidden folders
 * in the home folder.
 * @param {string} program
 */
export function snapBehind(program) {
  if (process.platform !== 'linux') return undefined
  // Ubuntu's own command is a script that calls the snap.
  return /\/snap\/bin\/([\w-]+)/.exec(program + beginningOf(program))?.[1]
}

/** @param {string} file */
function beginningOf(file) {
  try {
    const handle = openSync(file, 'r')
    const bytes = Buffer.alloc(4096)
    const length = readSync(handle, bytes)
    closeSync(handle)
    return bytes.toString('latin1', 0, length)
  } catch {
    // The program may be only a name, or may be run but not read.
    return ''
  }
}

/**
 * @param {NodeJS.ProcessEnv} env
 * @param {NodeJS.Platform} platform
 */
function places(env, platform) {
  if (platform === 'win32') {
    const roots = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter(
      root => root !== undefined,
    )
    return WINDOWS_PROGRAMS.flatMap(program => roots.map(root => join(root, program)))
  }
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  const onPath = COMMANDS.flatMap(command => folders.map(folder => join(folder, command)))
  if (platform === 'darwin') {
    const roots = ['/Applications', join(env.HOME ?? '', 'Applications')]
    return [
      ...MAC_APPS.flatMap(app => roots.map(root => `${root}/${app}.app/Contents/MacOS/${app}`)),
      ...onPath,
    ]
  }
  return [...onPath, ...COMMANDS.map(command => `/snap/bin/${command}`), '/opt/google/chrome/chrome']
}

/** @param {string} file */
function isExecutable(file) {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}
