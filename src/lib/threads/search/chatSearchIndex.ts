/**
 * Finds words in all saved chats. Before each search, the files that have changed are read again. It holds up its thread,
 * which has nothing else to do (`chatSearchThread.ts`).
 */
import { statSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { createFreshFlights } from '../../base/async/singleFlight'
import { readThreadFile } from '../threadFiles'
import { docFromThread } from './searchDoc'
import { queryTerms, searchDocs } from './searchDocs'
import { indexInMemory, openWordIndex, type WordIndex } from './wordIndex'

const SHORTEST_QUERY = 2
const FILES_AT_ONCE = 32

export type ChatSearchIndex = ReturnType<typeof createChatSearchIndex>

export function createChatSearchIndex(threadsFolder: string) {
  const sharePass = createFreshFlights<{ scanned: number; reread: number }>()
  let index: WordIndex = openWordIndex(threadsFolder)
  let scanned = 0

  async function readChanges() {
    const files = await listThreadFiles(threadsFolder)
    const known = new Map(index.chats().map(({ path, version }) => [path, version]))
    const waiting = files.values()
    let reread = 0

    /** An unreadable chat keeps its earlier words, and is tried again next time. */
    async function readIfChanged(path: string) {
      const file = join(threadsFolder, path)
      // Many times as fast as an asynchronous `stat`.
      const { mtimeMs, size } = statSync(file)
      const version = `${mtimeMs}/${size}`
      const thread = known.get(path) === version ? null : await readThreadFile(file)
      return thread && { version, doc: docFromThread(thread, path.split(sep)[0]!) }
    }

    await Promise.all(
      Array.from({ length: FILES_AT_ONCE }, async () => {
        for (const path of waiting) {
          const read = await readIfChanged(path).catch(() => null)
          if (!read) continue
          index.remember(path, read.version, read.doc)
          reread++
        }
      }),
    )
    index.flush()
    // Listed anew: while this writes, nobody else can take out a chat that is being deleted.
    const left = new Set(await listThreadFiles(threadsFolder))
    for (const { path } of index.chats()) if (!left.has(path)) index.forget(path)
    scanned = files.length
    return { scanned, reread }
  }

  const refresh = () => sharePass(threadsFolder, readChanges)

  async function find(terms: readonly string[], query: string, options?: { limit?: number }) {
    await refresh()
    return searchDocs(index.docsWith(terms), query, options)
  }

  return {
    refresh,

    async search(query: string, options?: { limit?: number }) {
      const terms = queryTerms(query)
      if (terms.join(' ').length < SHORTEST_QUERY) return { ok: true, results: [], scanned, ms: 0 }
      const startedAt = Date.now()
      const results = await find(terms, query, options).catch(failure => {
        index = indexInMemory(threadsFolder, failure)
        return find(terms, query, options)
      })
      return { ok: true, results, scanned, ms: Date.now() - startedAt }
    },
  }
}

/** Paths relative to `threadsFolder`. */
async function listThreadFiles(threadsFolder: string): Promise<string[]> {
  // What is no folder, or can't be listed, holds no chats.
  const namesIn = (folder: string) => readdir(folder).catch((): string[] => [])
  const projects = (await namesIn(threadsFolder)).map(async projectFolder => {
    const names = (await namesIn(join(threadsFolder, projectFolder))).filter(name => name.endsWith('.json'))
    return names.map(name => projectFolder + sep + name)
  })
  return (await Promise.all(projects)).flat()
}
