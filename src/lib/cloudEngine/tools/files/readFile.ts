import { readdir, readFile, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { readFilePrefix } from '../../../base/files/readFilePrefix'
import { cutText } from '../../../base/text/plainText'
import type { FileCall } from './fileCall'

const LONGEST_TEXT = 12_000
const MOST_NAMES = 200

/** The backend takes no larger picture. */
const IMAGE_READ_MAX_BYTES = 5 * 1024 * 1024
const IMAGE_READ_MEDIA_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
}

/** A folder's names, a picture, or the beginning of a text. */
export async function readPath({ path, target }: FileCall) {
  const entry = await stat(target)
  if (entry.isDirectory()) return { path: path || '.', files: await namesIn(target) }
  // Opening a pipe would wait for ever.
  if (!entry.isFile()) throw new Error(`Not a file: ${path}`)

  const type = IMAGE_READ_MEDIA_TYPES[extname(target).toLowerCase()]
  if (!type) return { path, content: (await readBeginning(target)).content }
  const picture =
    entry.size > IMAGE_READ_MAX_BYTES
      ? {
          content: `[image ${type}, ${entry.size} bytes — exceeds the ${IMAGE_READ_MAX_BYTES}-byte inline limit]`,
        }
      : { image_base64: await readFile(target, 'base64') }
  return { path, ...picture, image_media_type: type, size_bytes: entry.size }
}

export async function readBeginning(file: string): Promise<{ content: string; truncated: boolean }> {
  // No character takes more than four bytes.
  const text = await readFilePrefix(file, 4 * LONGEST_TEXT)
  return { content: cutText(text, LONGEST_TEXT), truncated: text.length > LONGEST_TEXT }
}

const namesIn = async (folder: string): Promise<string[]> =>
  (await readdir(folder, { withFileTypes: true }))
    .filter(({ name }) => !name.startsWith('.'))
    .map(entry => (entry.isDirectory() ? `${entry.name}/` : entry.name))
    .sort()
    .slice(0, MOST_NAMES)
