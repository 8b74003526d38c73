/** The lines of a project's own files that go into a pack. */
import { join } from 'node:path'
import type { ContextPackItem } from '../../../types'
import { readFilePrefix } from '../../projects/ownFiles'

const LONGEST_TEXT = 500
const LOOKS_SECRET =
  /api[-_]?key|auth[-_]?token|authorization|bearer\s+[\w.-]+|password|secret|private[-_]?key|-----BEGIN [A-Z\d ]*PRIVATE KEY/i

export type Line = Omit<ContextPackItem, 'reason'>

export type Breadcrumbs = ReturnType<typeof createBreadcrumbs>

export function createBreadcrumbs(root: string) {
  const items: ContextPackItem[] = []

  /** A file that can't be read has nothing to say. */
  const read = (file: string, bytes: number) => readFilePrefix(join(root, file), bytes).catch(() => '')

  return {
    root,
    items: items as readonly ContextPackItem[],
    read,

    readLines: async (file: string, bytes: number): Promise<Line[]> =>
      linesOf(file, (await read(file, bytes)).split(/\r?\n/)),

    /** Leaves out what is empty, looks secret or is there already. Answers how many it took. */
    add(lines: readonly Line[], reason: string, most = Infinity): number {
      let taken = 0
      for (const { file, line, text: whole } of lines) {
        const text = whole.trim().slice(0, LONGEST_TEXT)
        const isKnown = items.some(item => item.file === file && item.line === line && item.text === text)
        if (!text || isKnown || LOOKS_SECRET.test(whole)) continue
        items.push({ file, line, text, reason })
        if (++taken >= most) break
      }
      return taken
    },
  }
}

export const linesOf = (file: string, texts: readonly string[]): Line[] =>
  texts.map((text, index) => ({ file, line: index + 1, text }))
