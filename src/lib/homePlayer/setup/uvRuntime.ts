/**
 * Releases don't include `uv`. One pinned version is downloaded at the first setup, and run only if its digest matches.
 */
import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { chmod, copyFile, mkdir, mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { singleFlight } from '../../base/async/singleFlight'
import type { Machine } from '../../base/machine'
import { runBufferedCommand } from '../../base/process/runBufferedCommand'
import { isAppleSilicon } from './localModelCatalog'
import { isExecutable, sha256OfFile } from './runtimeFolder'

export const UV_VERSION = '0.12.23'
const LARGEST_ARCHIVE_BYTES = 100 * 1024 * 1024
const DOWNLOAD_TIMEOUT_MS = 120_000
const VERSION_TIMEOUT_MS = 15_000

const FAILURES = {
  UV_UNSUPPORTED: 'The home player needs a Mac with Apple silicon.',
  UV_DOWNLOAD_FAILED:
    'Nuvro could not download its setup tool. Check your internet connection and try again.',
  UV_CHECKSUM: 'The setup tool did not download correctly. Try again in a moment.',
}

const failure = (code: keyof typeof FAILURES, cause?: unknown) =>
  Object.assign(new Error(FAILURES[code], { cause }), { code })

export interface UvRuntimeNeeds {
  runtimeDir: string
  machine: Machine
  /** The address of the release's archive. */
  url: string
  sha256: string
}

export const fetchedUvPath = (runtimeDir: string): string => join(runtimeDir, `uv-${UV_VERSION}`)

export function createUvRuntime({ runtimeDir, machine, url, sha256 }: UvRuntimeNeeds) {
  if (!runtimeDir) throw new Error('uv runtime folder is required')
  const target = fetchedUvPath(runtimeDir)
  const sidecar = `${target}.sha256`

  const installedOk = (): Promise<boolean> =>
    Promise.all([readFile(sidecar, 'utf8'), sha256OfFile(target), isExecutable(target)]).then(
      ([noted, digest, canRun]) => canRun && noted.trim() === digest,
      () => false,
    )

  /** Stops reading once the archive is too large. */
  async function download(): Promise<{ chunks: Uint8Array[]; isWhole: boolean }> {
    const { ok, status, body } = await fetch(url, { signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) })
    if (!ok || !body) throw new Error(`HTTP ${status}`)
    const chunks: Uint8Array[] = []
    const hash = createHash('sha256')
    let size = 0
    for await (const chunk of body) {
      size += chunk.length
      if (size > LARGEST_ARCHIVE_BYTES) return { chunks, isWhole: false }
      chunks.push(chunk)
      hash.update(chunk)
    }
    return { chunks, isWhole: hash.digest('hex') === sha256.toLowerCase() }
  }

  async function installFrom(folder: string): Promise<void> {
    const { chunks, isWhole } = await download().catch(cause => {
      throw failure('UV_DOWNLOAD_FAILED', cause)
    })
    if (!isWhole) throw failure('UV_CHECKSUM')
    const archive = join(folder, 'uv.tar.gz')
    await writeFile(archive, chunks)
    await promisify(execFile)(machine.program('/usr/bin/tar'), ['-xzf', archive, '-C', folder])

    const unpacked = join(folder, 'uv-aarch64-apple-darwin/uv')
    await chmod(unpacked, 0o755)
    const version = (
      await runBufferedCommand(unpacked, ['--version'], { timeoutMs: VERSION_TIMEOUT_MS })
    ).stdout.trim()
    if (!version.startsWith(`uv ${UV_VERSION} `))
      throw new Error(`The setup tool is the wrong version (${version || 'unknown'}).`)

    const final = join(folder, 'uv-final')
    await copyFile(unpacked, final)
    await chmod(final, 0o755)
    await writeFile(`${final}.sha256`, await sha256OfFile(final))
    await rename(`${final}.sha256`, sidecar)
    await rename(final, target)
  }

  const ensure = singleFlight(async (): Promise<string> => {
    if (await installedOk()) return target
    if (!isAppleSilicon(machine)) throw failure('UV_UNSUPPORTED')
    await mkdir(runtimeDir, { recursive: true })
    const folder = await mkdtemp(join(runtimeDir, 'uv-download-'))
    await installFrom(folder).finally(() => rm(folder, { recursive: true, force: true }))
    return target
  })

  return { ensure, target, installedOk }
}
