/** The two steps that put a download in the application's place. Each runs as a script, away from the main thread. */
import { execFile } from 'node:child_process'
import { access, mkdir, rename, rm } from 'node:fs/promises'
import { promisify } from 'node:util'
import { extract } from 'tar'
import { mainScriptOf, stagingFor } from './staging'

const TRIAL_TIMEOUT_MS = 60_000

/** Fails unless what comes out starts on this computer and is the version that was promised. */
export async function unpackUpdate(appPath: string, version: string): Promise<void> {
  const { download, next } = stagingFor(appPath)
  await mkdir(next)
  // Strict, an entry that would land outside the folder fails the whole.
  await extract({ file: download, cwd: next, strict: true, preserveOwner: false })
  await rm(download)
  const trial = await promisify(execFile)(process.execPath, [mainScriptOf(next), '--version'], {
    timeout: TRIAL_TIMEOUT_MS,
  }).catch(() => null)
  if (trial?.stdout.trim() !== version) throw new Error(`It does not start as version ${version}.`)
}

/** When it fails, the old version is where it was. */
export async function swapInUpdate(appPath: string): Promise<void> {
  const { next, previous } = stagingFor(appPath)
  await access(mainScriptOf(next))
  await rename(appPath, previous)
  try {
    await rename(next, appPath)
  } catch (error) {
    await rename(previous, appPath)
    throw error
  }
}
