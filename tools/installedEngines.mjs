/**
 * Installs the engines as people do, in the versions that test/engines/programs/ pins. They take 1.9 GB, so all
 * checkouts and runs use one copy in the person's cache folder, until the versions change.
 */
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { root } from './root.mjs'

const pinned = join(root, 'test/engines/programs')
const caches = process.env.XDG_CACHE_HOME || join(homedir(), '.cache')
const folder = join(caches, 'nuvro-desktop/engines')

/** @param {'claude' | 'codex' | 'claude-agent-acp' | 'codex-acp' | 'opencode' | 'node'} name */
export const programPath = name => join(folder, 'node_modules/.bin', name)

/** Runs once, before the first test. */
export function setup() {
  const wanted = join(pinned, 'package-lock.json')
  const note = join(folder, 'installed.json')
  if (existsSync(note) && readFileSync(note, 'utf8') === readFileSync(wanted, 'utf8')) return
  console.error(
    'Installing the coding engines. This takes a minute or two, and only happens when they change.',
  )
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  for (const name of ['package.json', 'package-lock.json'])
    copyFileSync(join(pinned, name), join(folder, name))
  // By default, npm would keep a second copy of the packages.
  const downloads = join(folder, 'downloads')
  // `install` keeps to the lock file, too. `ci` refuses it, because OpenCode names builds for other systems that don't
  // exist.
  const { status } = spawnSync('npm', ['install', '--no-audit', '--no-fund', '--cache', downloads], {
    cwd: folder,
    stdio: ['ignore', 2, 2],
  })
  rmSync(downloads, { recursive: true, force: true })
  if (status !== 0) throw new Error('The engines could not be installed: npm says why above.')
  copyFileSync(wanted, note)
}
