/**
 * The pictures of cards, as data URLs: pages may show no others. Members write the references, so only pictures in the
 * project, under ~/.nuvro or on the maker's media store are read.
 */
import { realpath, stat } from 'node:fs/promises'
import { isAbsolute, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { readFileStart } from '../../base/files/readFilePrefix'
import { trimmedTextOf } from '../../base/json/fields'
import { sum } from '../../base/statistics'
import type { FetchBytes } from './fetchBytes'

const MAX_BYTES = 8 * 1024 * 1024
const MAX_WIDTH = 1600
const FETCH_TIMEOUT_MS = 15_000
const CACHE_ENTRIES = 24
const CACHE_BYTES = 48 * 1024 * 1024

const REFERENCE = /^[^\x00-\x1f]{1,2048}$/
const PICTURE_NAME = /\.(png|jpe?g|webp|gif)$/i

/** By the first twelve bytes: file names can be wrong. */
const SIGNATURES = Object.entries({
  'image/png': /^\x89PNG/,
  'image/jpeg': /^\xff\xd8\xff/,
  'image/gif': /^GIF8/,
  'image/webp': /^RIFF.{4}WEBP/s,
})

/** What the loader needs of the shell's pictures. */
export interface Picture {
  getSize(): Promise<{ width: number }>
  resize(options: { width: number; quality: 'good' }): Picture
  toPNG(): Promise<Buffer>
  toJPEG(quality: number): Promise<Buffer>
}

export interface ImageLoaderNeeds {
  home: string
  /** A `*` stands for one label, such as a region. */
  mediaHosts: string[]
  fetchBytes: FetchBytes
  decode: (bytes: Buffer) => Picture
}

export type FeedImageLoader = ReturnType<typeof createFeedImageLoader>

export function createFeedImageLoader({ home, mediaHosts, fetchBytes, decode }: ImageLoaderNeeds) {
  const cache = new Map<string, string>()

  /** Null for a picture that is refused or can't be read: the card simply shows none. */
  return async function load(reference: unknown, projectRoot: string | null): Promise<string | null> {
    const ref = trimmedTextOf(reference)
    if (!REFERENCE.test(ref)) return null
    try {
      if (/^https?:\/\//i.test(ref)) return await fromMedia(new URL(ref))
      if (/^file:\/\//i.test(ref)) return await fromFile(fileURLToPath(ref), projectRoot)
      return /^[a-z][a-z\d+.-]*:/i.test(ref) ? null : await fromFile(ref, projectRoot)
    } catch {
      return null
    }
  }

  async function fromFile(path: string, projectRoot: string | null): Promise<string | null> {
    if (!PICTURE_NAME.test(path) || (!projectRoot && !isAbsolute(path))) return null
    const file = await realpath(resolve(projectRoot ?? '', path))
    const roots = await Promise.all(
      [projectRoot, join(home, '.nuvro')].map(root => root && realpath(root).catch(() => null)),
    )
    if (!PICTURE_NAME.test(file) || !roots.some(root => root && pathIsUnder(file, root))) return null
    const facts = await stat(file)
    if (!facts.isFile() || facts.size > MAX_BYTES) return null
    return cached(`${file}:${facts.size}:${facts.mtimeMs}`, () => readFileStart(file, MAX_BYTES + 1))
  }

  async function fromMedia(url: URL): Promise<string | null> {
    const isPlain = url.protocol === 'https:' && !url.username && !url.password && !url.port
    if (!isPlain || !PICTURE_NAME.test(url.pathname) || !mediaHosts.some(host => isHost(url.hostname, host)))
      return null
    return cached(url.href, () => fetchBytes(url, { maxBytes: MAX_BYTES, timeoutMs: FETCH_TIMEOUT_MS }))
  }

  async function cached(key: string, read: () => Promise<Buffer>): Promise<string | null> {
    const known = cache.get(key)
    if (known) return known
    const bytes = await read()
    const type = bytes.length <= MAX_BYTES && sniff(bytes)
    if (!type) return null
    // If scaling fails, it is shown as it is.
    const fitted = (await scaleDown(bytes, type).catch(() => null)) ?? { bytes, type }
    const url = `data:${fitted.type};base64,${fitted.bytes.toString('base64')}`
    cache.set(key, url)
    for (const oldest of cache.keys())
      if (cache.size > CACHE_ENTRIES || sum([...cache.values()].map(({ length }) => length)) > CACHE_BYTES)
        cache.delete(oldest)
    return url
  }

  /** A GIF would lose its animation. */
  async function scaleDown(bytes: Buffer, type: string) {
    const picture = decode(bytes)
    if (type === 'image/gif' || (await picture.getSize()).width <= MAX_WIDTH) return null
    const smaller = picture.resize({ width: MAX_WIDTH, quality: 'good' })
    return type === 'image/png'
      ? { bytes: await smaller.toPNG(), type }
      : { bytes: await smaller.toJPEG(85), type: 'image/jpeg' }
  }
}

function sniff(bytes: Buffer): string | undefined {
  const start = bytes.toString('latin1', 0, 12)
  return start.length < 12 ? undefined : SIGNATURES.find(([, signature]) => signature.test(start))?.[0]
}

function isHost(name: string, pattern: string): boolean {
  const [labels, wanted] = [name.split('.'), pattern.toLowerCase().split('.')]
  return labels.length === wanted.length && wanted.every((label, at) => label === '*' || label === labels[at])
}
