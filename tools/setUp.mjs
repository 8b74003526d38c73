/**
 * Makes a fresh checkout ready to run: packages, the build, the browser that draws the windows. If all of it is there,
 * that takes only a few milliseconds, so every command begins with it. Until the packages are installed, only Node.js
 * itself can be used; larger modules are loaded only when they are needed.
 */
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { findBrowser } from '../shell/browser/findBrowser.js'
import { ensureBuild, ensurePath, ensureTestCopy } from './builds.mjs'
import { leave } from './ensure.mjs'
import { ensurePackages } from './packages.mjs'
import { installSystemPackages } from './systemPackages.mjs'

/**
 * Programs that the demo needs: its stand-ins run the real helper of a cloud folder's sync and the Whiteboard's server.
 * A Mac has these programs.
 */
export const DEMO_PROGRAMS = { python3: 'python3', lsof: 'lsof' }
/** Programs for a screen that nobody sees, on which tests and measurements open windows. */
export const SCREEN_PROGRAMS = { Xvfb: 'xvfb', openbox: 'openbox', xdotool: 'xdotool' }
const TEST_PROGRAMS = {
  ...DEMO_PROGRAMS,
  git: 'git',
  openssl: 'openssl',
  ps: 'procps',
  sqlite3: 'sqlite3',
  // The later ones are a desktop's services, for the tests of the shell.
  ...(process.platform === 'linux' && {
    ...SCREEN_PROGRAMS,
    xprop: 'x11-utils',
    'dbus-daemon': 'dbus-daemon',
    dunst: 'dunst',
    gio: 'libglib2.0-bin',
    'gnome-keyring-daemon': 'gnome-keyring',
    'secret-tool': 'libsecret-tools',
  }),
}

export async function setUp() {
  ensurePath()
  await ensureBrowser()
  await ensurePackages()
  await ensureBuild()
}

/** Prepares a checkout for tests. Returns the application folder that they run. */
export async function setUpForTests() {
  ensurePath()
  await ensureBrowser()
  await Promise.all([ensurePrograms(TEST_PROGRAMS), ensurePackages()])
  return ensureTestCopy()
}

/** This comes first, so that nobody waits for packages and a build only to learn that the browser is missing. */
async function ensureBrowser() {
  if (findBrowser()) return
  if ((await installSystemPackages(['chromium'])) && findBrowser()) return
  leave(
    'Nuvro draws its windows with Chromium, Chrome, Edge or Brave, and found none of them: install one (on Ubuntu as a .deb, not from a snap), or name it in TARQUEN_BROWSER_BIN.',
  )
}

/** @param {Record<string, string>} packages By the program that each brings. */
export async function ensurePrograms(packages) {
  const missing = Object.entries(packages).filter(([program]) => !isOnPath(program))
  if (missing.length === 0 || (await installSystemPackages(missing.map(([, name]) => name)))) return
  console.error(`Not found: ${missing.map(([program]) => program).join(', ')}. What needs them will fail.`)
}

/** @param {string} program */
const isOnPath = program =>
  (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, program)))
