/**
 * Makes a fresh checkout ready to run: packages, the build, the browser that draws the windows. When all of it
 * stands, that costs a few milliseconds, so every command begins with it. Until the packages are there, only Node.js
 * itself can be used; whatever is heavier is loaded when there is work for it.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensureBuild, ensureTestCopy } from './builds.mjs'
import { ensurePackages } from './packages.mjs'
import { root } from './root.mjs'
import { installSystemPackages } from './systemPackages.mjs'

export async function setUp() {
  ensurePackages()
  ensureBuild()
  await ensureBrowser(root)
}

/** The same for tests. Answers the application folder that they run. */
export async function setUpForTests() {
  ensurePackages()
  const copy = ensureTestCopy()
  await ensureBrowser(copy)
  ensurePython()
  return copy
}

/** @param {string} appPath */
async function ensureBrowser(appPath) {
  // The application's own search. The main process uses the same part of the build a moment later.
  const { findBrowser } = await import(pathToFileURL(join(appPath, 'dist/findBrowser.js')).href)
  if (findBrowser()) return
  // Debian's name for it, then Ubuntu's.
  const installed = installSystemPackages(['chromium']) || installSystemPackages(['chromium-browser'])
  if (installed && findBrowser()) return
  console.error(
    'Nuvro draws its windows with Chromium, Chrome, Edge or Brave, and found none of them: install one, or name it in TARQUEN_BROWSER_BIN.',
  )
  process.exit(1)
}

/** The stand-in for a cloud computer runs the real helper of a sync. The application itself needs no Python. */
export function ensurePython() {
  if (!spawnSync('python3', ['--version']).error || installSystemPackages(['python3'])) return
  console.error(
    'Cloud folders are tried against a stand-in that needs python3, which was not found: install it.',
  )
}
