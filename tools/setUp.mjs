/**
 * Makes a fresh checkout ready to run: packages, the build, the browser that draws the windows. When all of it
 * stands, that costs a few milliseconds, so every command begins with it. Until the packages are there, only Node.js
 * itself can be used; whatever is heavier is loaded when there is work for it.
 */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ensurePackages } from './packages.mjs'
import { root } from './root.mjs'
import { installSystemPackages } from './systemPackages.mjs'

export async function setUp() {
  ensurePackages()
  ensureBuild()
  await ensureBrowser()
}

const buildReads = [
  'bridge',
  'public',
  'scripts',
  'shell',
  'src',
  'tools/bundles.mjs',
  'index.html',
  'package-lock.json',
  'package.json',
  'tsconfig.base.json',
  'vite.config.ts',
]

function ensureBuild() {
  const note = join(root, 'dist/.built')
  const wanted = `${fingerprint(buildReads)} ${process.env.TARQUEN_ALL_SURFACES ?? ''}`
  if (existsSync(note) && readFileSync(note, 'utf8') === wanted) return
  // In a process of its own: this one may become the application, and keeps what it loads.
  const { status } = spawnSync(process.execPath, [join(root, 'tools/build.mjs')], { stdio: ['ignore', 2, 2] })
  if (status !== 0) process.exit(1)
  writeFileSync(note, wanted)
}

/**
 * Names, sizes and times of what lies at these paths.
 * @param {string[]} paths
 */
function fingerprint(paths) {
  const hash = createHash('sha256')
  /** @param {string} path */
  const add = path => {
    const entry = statSync(join(root, path), { throwIfNoEntry: false })
    if (entry?.isDirectory()) for (const name of readdirSync(join(root, path))) add(`${path}/${name}`)
    else hash.update(`${path} ${entry?.size} ${entry?.mtimeMs}\n`)
  }
  paths.forEach(add)
  return hash.digest('hex')
}

async function ensureBrowser() {
  // The application's own search. The main process uses the same part of the build a moment later.
  const { findBrowser } = await import(new URL('../dist/findBrowser.js', import.meta.url).href)
  if (findBrowser()) return
  // Debian's name for it, then Ubuntu's.
  const installed = installSystemPackages(['chromium']) || installSystemPackages(['chromium-browser'])
  if (installed && findBrowser()) return
  console.error(
    'Nuvro draws its windows with Chromium, Chrome, Edge or Brave, and found none of them: install one, or name it in TARQUEN_BROWSER_BIN.',
  )
  process.exit(1)
}
