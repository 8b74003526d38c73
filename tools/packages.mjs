/** Keeps node_modules/ at what package-lock.json names. */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './root.mjs'

const lockFile = join(root, 'package-lock.json')
const npmRecord = join(root, 'node_modules/.package-lock.json')
const note = join(root, 'node_modules/.installed')

export function ensurePackages() {
  const digest = createHash('sha256').update(readFileSync(lockFile)).digest('hex')
  // Some packages are compiled for one kind of machine and one generation of Node.js.
  const wanted = [digest, process.platform, process.arch, process.versions.modules].join(' ')
  if (existsSync(note) && readFileSync(note, 'utf8') === wanted) return
  if (!installedByHand()) install()
  writeFileSync(note, wanted)
}

/** Whether the developer has run npm since the lock file last changed and since we last installed. */
function installedByHand() {
  return changed(npmRecord) > Math.max(changed(lockFile), changed(note))
}

/** @param {string} file */
function changed(file) {
  return statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0
}

function install() {
  console.error('Installing packages. This takes a minute or two, and only happens when they have changed.')
  if (!npm(['ci', '--include=dev', '--ignore-scripts', '--no-audit', '--no-fund'], 2)) {
    console.error('The packages could not be installed: npm says why above.')
    process.exit(1)
  }
  // It fetches its compiled part from elsewhere, which not every network allows, and nothing fails without it.
  if (!npm(['rebuild', 'better-sqlite3'], 'ignore'))
    console.error('better-sqlite3 could not be prepared. Long lists of chats will be slower.')
}

/**
 * @param {string[]} args
 * @param {2 | 'ignore'} output
 */
function npm(args, output) {
  const stdio = /** @type {import('node:child_process').StdioOptions} */ (['ignore', output, output])
  return spawnSync('npm', args, { cwd: root, stdio, shell: process.platform === 'win32' }).status === 0
}
