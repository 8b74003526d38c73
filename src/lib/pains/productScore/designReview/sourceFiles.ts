/** The files that a design review reads, each as its lines with and without comments. */
import { readdir, readFile, stat } from 'node:fs/promises'
import { join, relative } from 'node:path'

export interface SourceLine {
  /** Relative to the folder in which the review runs. */
  file: string
  line: number
  raw: string
  /** The line without comments. */
  code: string
}

const SKIPPED_FOLDERS = new Set(['node_modules', 'dist', 'build', 'out', 'release', 'coverage'])
const SCANNED_NAME = /\.(css|[jt]sx?|cjs)$/

/** Matches strings, which are kept, and block comments, even unclosed ones. */
const STRING_OR_BLOCK = /(["'`])(?:\\.|(?!\1)[^\\])*\1?|\/\*.*?(?:\*\/|$)/gs
const STRING_OR_COMMENT = new RegExp(`${STRING_OR_BLOCK.source}|(?<=^|[\\s{;(,])//.*`, 'gs')

/** Leaves out unreadable files. */
export async function readSources(
  scanRoot: string,
  cwd: string,
  signal?: AbortSignal,
): Promise<SourceLine[][]> {
  const isFolder = (await stat(scanRoot).catch(() => null))?.isDirectory()
  const sources = []
  for (const path of isFolder ? await filesBelow(scanRoot) : [scanRoot]) {
    signal?.throwIfAborted()
    const text = await readFile(path, 'utf8').catch(() => null)
    if (text !== null) sources.push(linesOf(relative(cwd, path), text))
  }
  return sources
}

async function filesBelow(folder: string): Promise<string[]> {
  const files = []
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name)
    if (entry.name.startsWith('.') || SKIPPED_FOLDERS.has(entry.name)) continue
    if (entry.isDirectory()) files.push(...(await filesBelow(path)))
    else if (SCANNED_NAME.test(entry.name)) files.push(path)
  }
  return files
}

function linesOf(file: string, text: string): SourceLine[] {
  const pieces = file.endsWith('.css') ? STRING_OR_BLOCK : STRING_OR_COMMENT
  let isInBlock = false
  return text.split('\n').map((raw, index) => {
    const reopened = isInBlock ? `/*${raw}` : raw
    isInBlock = false
    const code = reopened.replace(pieces, (piece, quote) => {
      if (quote) return piece
      isInBlock = piece.startsWith('/*') && !piece.slice(2).endsWith('*/')
      return ' '
    })
    return { file, line: index + 1, raw, code }
  })
}
