/** The two steps that replace the application by a download. Each runs as a script, away from the main thread. */
import { execFile } from 'node:child_process'
import { access, mkdir, rename, rm } from 'node:fs/promises'
import { promisify } from 'node:util'
import { extract } from 'tar'
import { mainScriptOf, stagingFor } from './staging'

const TRIAL_TIMEOUT_MS = 60_000

/** Fails unless the unpacked application starts on this computer and has the promised version. */
export async function unpackUpdate(appPath: string, version: string): Promise<void> {
  const { download, next } = stagingFor(appPath)
  await mkdir(next)
  // With `strict`, an entry that would be written outside the folder fails everything; with `sync`, nothing is written
  // after that.
  extract({ file: download, cwd: next, strict: true, preserveOwner: false, sync: true })
  await rm(download)
  const trial = await promisify(execFile)(process.execPath, [mainScriptOf(next), '--version'], {
    timeout: TRIAL_TIMEOUT_MS,
  }).catch(() => null)
  if (trial?.stdout.trim() !== version) throw new Error(`It does not start as version ${version}.`)
}

/** After a failure, the old version is still in place. */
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
