/**
 * On an empty profile, a browser's start costs a third more: it installs the app that hosts our views, and sets itself
 * up. One start does that for all tests, and the home of each gets a copy, without anything that a page has kept.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { loadedPage } from './connect'
import { openDisplay } from './display'
import { launch, testedApp } from './launch'

const PROFILE =
  process.platform === 'darwin'
    ? 'Library/Application Support/Nuvro/Browser'
    : join('.config', 'Nuvro', 'Browser')
const KEPT = ['Local State', 'Default/Preferences', 'Default/Sync Data', 'Default/Web Applications']

/**
 * An app whose files have other times than the browser remembers, to the last digit, is entered in the launcher anew:
 * a dozen processes, and a second of the processor. Node.js rounds them.
 */
function copy(from: string, to: string) {
  mkdirSync(dirname(to), { recursive: true })
  execFileSync('cp', ['-a', from, to])
}

/** It fits the build that has made it, and goes with it. */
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
    renameSync(draft, made)
  } finally {
    display.close()
    rmSync(home, { recursive: true, force: true })
  }
}

export function takeUsedProfile(home: string): void {
  const profile = join(home, PROFILE)
  if (existsSync(made) && !existsSync(profile)) copy(made, profile)
}
