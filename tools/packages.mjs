/** Keeps node_modules/ in line with package-lock.json. */
import { createHash } from 'node:crypto'
import { readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { ensure, leave, leaveOnFullDisk, run } from './ensure.mjs'
import { root } from './root.mjs'

const lockFile = join(root, 'package-lock.json')
const npmRecord = join(root, 'node_modules/.package-lock.json')
const note = join(root, 'node_modules/.installed')

export async function ensurePackages() {
  const digest = createHash('sha256').update(readFileSync(lockFile)).digest('hex')
  // Some packages are compiled for a kind of machine and a version of Node.js.
  const wanted = [digest, process.platform, process.arch, process.versions.modules].join(' ')
  await ensure({
    note,
    wanted,
    async make() {
      if (!installedByHand()) await install()
    },
  })
}

/** Whether the developer has run npm since the lock file last changed and since we last installed. */
function installedByHand() {
  return changed(npmRecord) > Math.max(changed(lockFile), changed(note))
}

/** @param {string} file */
function changed(file) {
  return statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0
}

async function install() {
  console.error('Installing packages. This takes a minute or two, and only happens when they have changed.')
  const isInstalled = await run('npm', ['ci', '--include=dev', '--ignore-scripts', '--no-audit', '--no-fund'])
  if (!isInstalled) leave('The packages could not be installed: npm says why above.')
  // If this process ends before it is done, the next attempt must not take it for an install by hand.
  rmSync(npmRecord, { force: true })
  leaveOnFullDisk()
  // This package downloads its compiled part from elsewhere, which not every network allows. Everything works without
  // it.
  if (!(await run('npm', ['rebuild', 'better-sqlite3'], 'ignore')))
    console.error('better-sqlite3 could not be prepared. Long lists of chats will be slower.')
}
