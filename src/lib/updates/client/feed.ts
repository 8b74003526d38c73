/**
 * An update feed is a folder on a web server. `<channel>.json` there names the newest release:
 *
 *     { "version": "1.4.0", "file": "nuvro-1.4.0.tgz", "size": 31457280, "sha256": "9f86d0…" }
 *
 * The file lies beside it and holds a whole application folder, packages included, as a gzipped tar. That folder names
 * its channel in `app-update.yml` ("channel: arm64-node20"), since its compiled packages fit one kind of machine.
 */
import { createHash } from 'node:crypto'
import { createWriteStream, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import validVersion from 'semver/functions/valid'
import * as z from 'zod/mini'
import type { UpdateStatus } from '../../../types'
import { jsonOf } from '../../base/json/json'

const MANIFEST_TIMEOUT_MS = 30_000

const releaseShape = z.object({
  version: z.string().check(z.refine(version => validVersion(version) === version)),
  file: z.string().check(z.regex(/^\w[\w.+-]*$/)),
  size: z.int().check(z.positive()),
  sha256: z.string().check(z.regex(/^[\da-f]{64}$/)),
})

export type Release = z.infer<typeof releaseShape>
export type Progress = NonNullable<UpdateStatus['progress']>

/** Fails in a source checkout, which lacks this file and must never be replaced. */
export function readChannel(appPath: string): string {
  const [, channel] =
    /^channel: *(\w[\w.-]*)\s*$/m.exec(readFileSync(join(appPath, 'app-update.yml'), 'utf8')) ?? []
  if (!channel) throw new Error('This build names no update channel.')
  return channel
}

export async function fetchRelease(feedUrl: string, channel: string): Promise<Release> {
  const response = await get(`${feedUrl}/${channel}.json`, {
    // The digest is trusted because of its origin.
    redirect: 'error',
    headers: { 'cache-control': 'no-cache' },
    signal: AbortSignal.timeout(MANIFEST_TIMEOUT_MS),
  })
  const release = releaseShape.safeParse(jsonOf(await response.text()))
  if (!release.success) throw new Error('The update server gave an answer that could not be read.')
  return release.data
}

/** Fails unless the download exactly matches the release. Reports progress once per percent. */
export async function downloadRelease(
  feedUrl: string,
  { file, size: total, sha256 }: Release,
  target: string,
  onProgress: (progress: Progress) => void,
): Promise<void> {
  const { body } = await get(`${feedUrl}/${file}`)
  const digest = createHash('sha256')

  async function* counted() {
    let transferred = 0
    let reported = -1
    try {
      for await (const chunk of body ?? []) {
        transferred += chunk.length
        if (transferred > total) return
        digest.update(chunk)
        const percent = Math.round((transferred / total) * 100)
        if (percent > reported) onProgress({ percent, transferred, total })
        reported = percent
        yield chunk
      }
    } catch (cause) {
      throw new Error('The download of the update broke off.', { cause })
    }
  }

  await pipeline(counted, createWriteStream(target))
  if (digest.digest('hex') !== sha256)
    throw new Error('The downloaded update is damaged and was not installed.')
}

async function get(url: string, options?: RequestInit): Promise<Response> {
  const response = await fetch(url, options).catch(cause => {
    throw new Error('The update server could not be reached.', { cause })
  })
  if (response.ok) return response
  await response.body?.cancel()
  throw new Error(`The update server answered with status ${response.status}.`)
}
