/**
 * With an empty profile, a browser's start costs a third more: it installs the app that hosts our views, and sets
 * itself up. One start does that for all tests, and each home gets a copy, without anything that a page has kept.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { moveUnlessThere } from '../../tools/builds.mjs'
import { loadedPage } from './connect'
import { openDisplay } from './display'
import { launch, testedApp } from './launch'

const PROFILE =
  process.platform === 'darwin'
    ? 'Library/Application Support/Nuvro/Browser'
    : join('.config', 'Nuvro', 'Browser')
const KEPT = ['Local State', 'Default/Preferences', 'Default/Sync Data', 'Default/Web Applications']

/**
 * Keeps the files' times to the last digit, which Node.js would round. Otherwise the browser enters the app in the
 * launcher anew: a dozen processes, and a second of the processor.
 */
function copy(from: string, to: string) {
  mkdirSync(dirname(to), { recursive: true })
  execFileSync('cp', ['-a', from, to])
}

/** Beside the build that made it, and deleted with it. */
const made = join(testedApp, 'usedProfile')

export async function makeUsedProfile(): Promise<void> {
  if (existsSync(made)) return
  const home = mkdtempSync(join(tmpdir(), 'nuvro-profile-'))
  const display = await openDisplay()
  try {
    const running = launch({ home, env: { ...display.env, TARQUEN_BENCH: '1' } })
    await loadedPage(running)
    running.process.kill('SIGTERM')
    await running.exited
    const draft = mkdtempSync(`${made}-`)
    for (const name of KEPT) copy(join(home, PROFILE, name), join(draft, name))
    moveUnlessThere(draft, made)
  } finally {
    display.close()
    rmSync(home, { recursive: true, force: true })
  }
}

export function takeUsedProfile(home: string): void {
  const profile = join(home, PROFILE)
  if (existsSync(made) && !existsSync(profile)) copy(made, profile)
}
