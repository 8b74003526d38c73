import { readFile, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { FileRead } from '../../types'
import { documentText } from '../docs/documentText'
import { isMarkdownPath, MARKDOWN_MAX_BYTES, MARKDOWN_TOO_LARGE } from '../docs/markdownPath'

const PLAIN_MAX_BYTES = 200_000
const ALWAYS_TEXT_BELOW_BYTES = 20_000
// biome-ignore format: a list of words
const TEXT_EXTS = new Set([
  'md', 'txt', 'json', 'py', 'rb', 'go', 'rs', 'java', 'c', 'cpp', 'h', 'hpp', 'css', 'scss', 'html', 'yml', 'yaml',
  'toml', 'sh', 'bash', 'zsh', 'env', 'gitignore', 'jsonl', 'ndjson', 'sql', 'graphql', 'prisma', 'xml', 'svg', 'csv',
  'log', 'lock', 'js', 'jsx', 'ts', 'tsx', 'mjs', 'cjs', 'vue', 'svelte',
])

/** With `truncated` or `binary` the content is a placeholder, which must never be written back. */
export async function readTextFile(path: string): Promise<FileRead> {
  const ext = extname(path).slice(1).toLowerCase()
  const found = await stat(path)
  // Reading a pipe would never end.
  if (!found.isFile() && !found.isDirectory()) throw new Error('not a file')
  const { size } = found
  if (isMarkdownPath(path)) {
    if (size > MARKDOWN_MAX_BYTES) return { path, ext, error: MARKDOWN_TOO_LARGE }
    return { path, ext, ...documentText(await readFile(path)) }
  }
  if (size > PLAIN_MAX_BYTES) {
    return { path, ext, truncated: true, content: '[file too large — over 200KB]' }
  }
  if (!TEXT_EXTS.has(ext) && size >= ALWAYS_TEXT_BELOW_BYTES) {
    return { path, ext, binary: true, content: '[binary file]' }
  }
  return { path, ext, content: await readFile(path, 'utf8') }
}
