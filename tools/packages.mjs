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
  const { status } = spawnSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund'], {
    cwd: root,
    stdio: ['ignore', 2, 2],
    shell: process.platform === 'win32',
  })
  if (status !== 0) {
    console.error('The packages could not be installed: npm says why above.')
    process.exit(1)
  }
}
