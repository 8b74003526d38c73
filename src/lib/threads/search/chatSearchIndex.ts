/** The words of all saved chats, in memory. Before each search, the files that have changed are read again. */
import { stat as statWithCallback } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { promisify } from 'node:util'
import { createFreshFlights } from '../../base/async/singleFlight'
import { readThreadFile } from '../threadFiles'
import { docFromThread, type SearchDoc } from './searchDoc'
import { queryTerms, searchDocs } from './searchDocs'

const SHORTEST_QUERY = 2
const FILES_AT_ONCE = 32

/** Takes half the time of the one in `fs/promises`, and every search asks it about every chat. */
const stat = promisify(statWithCallback)

export type ChatSearchIndex = ReturnType<typeof createChatSearchIndex>

interface ThreadFile {
  path: string
  projectFolder: string
}

export function createChatSearchIndex(threadsFolder: string) {
  const entries = new Map<string, { mtimeMs: number; size: number; doc: SearchDoc }>()
  const sharePass = createFreshFlights<{ scanned: number; reread: number }>()

  /** Answers whether the file was read. One that can't be read keeps its earlier words, and is tried again next time. */
  async function update({ path, projectFolder }: ThreadFile): Promise<boolean> {
    try {
      const { mtimeMs, size } = await stat(path)
      const held = entries.get(path)
      if (held?.mtimeMs === mtimeMs && held.size === size) return false
      const thread = await readThreadFile(path)
      if (thread) entries.set(path, { mtimeMs, size, doc: docFromThread(thread, projectFolder) })
      return thread !== null
    } catch {
      return false
    }
  }

  async function readChanges() {
    const files = await listThreadFiles(threadsFolder)
    const waiting = files.values()
    let reread = 0
    await Promise.all(
      Array.from({ length: FILES_AT_ONCE }, async () => {
        for (const file of waiting) if (await update(file)) reread++
      }),
    )
    const listed = new Set(files.map(({ path }) => path))
    for (const path of entries.keys()) if (!listed.has(path)) entries.delete(path)
    return { scanned: files.length, reread }
  }

  const refresh = () => sharePass(threadsFolder, readChanges)

  return {
    refresh,

    async search(query: string, options?: { limit?: number }) {
      if (queryTerms(query).join(' ').length < SHORTEST_QUERY)
        return { ok: true, results: [], scanned: entries.size, ms: 0 }
      const startedAt = Date.now()
      const { scanned } = await refresh()
      const docs = Array.from(entries.values(), ({ doc }) => doc)
      const results = await searchDocs(docs, query, options)
      return { ok: true, results, scanned, ms: Date.now() - startedAt }
    },
  }
}

async function listThreadFiles(threadsFolder: string): Promise<ThreadFile[]> {
  // What is no folder, or can't be listed, holds no chats.
  const namesIn = (folder: string) => readdir(folder).catch((): string[] => [])
  const projects = (await namesIn(threadsFolder)).map(async projectFolder => {
    const folder = join(threadsFolder, projectFolder)
    const names = (await namesIn(folder)).filter(name => name.endsWith('.json'))
    return names.map(name => ({ path: folder + sep + name, projectFolder }))
  })
  return (await Promise.all(projects)).flat()
}
