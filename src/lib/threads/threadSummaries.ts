/**
 * The chats of a project as rows of a list. A chat is read only when its file has another version than the one that
 * its last summary was made from, and only a few chats at once: together they can be larger than memory.
 */
import { readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { Thread, ThreadSummary } from '../../types'
import { fileVersion } from '../base/files/fileVersion'
import { sweepStaleTempFiles } from '../base/files/writeFileAtomic'
import { hasText } from '../base/json/fields'
import { isRecord, jsonOf } from '../base/json/json'
import { createFolderWatch, type FolderWatch } from './folderWatch'
import { forEachInSteps } from './inSteps'
import { lastTurnOutcome } from './lastTurnOutcome'
import { hasThreadSummaryIndex, type IndexRow, openThreadSummaryIndex } from './summaryIndex'
import { readThreadFile, removeOldAsides } from './threadFiles'
import { threadSummaryForEvent } from './threadSummaryForEvent'
import { threadTitleForSummary } from './threadTitles'

const THREAD_SCAN_CONCURRENCY = 16

/** Projects whose lists stay in memory: those that were asked for last. */
const MOST_FOLDERS = 16

interface Folder {
  dir: string
  watch: FolderWatch
  rows: Rows
  /** Settles when nobody is at work on the rows. */
  idle: Promise<void>
}

/** By the name of the chat's file, in the folder's order. */
type Rows = Map<string, Row>

interface Row {
  /** The file's version that the summary was made from. */
  version: string
  summary: ThreadSummary
}

export function createThreadSummaries() {
  /** By path, in the order in which they were last used. */
  const folders = new Map<string, Folder>()

  function folderAt(dir: string): Folder {
    const folder = folders.get(dir) ?? {
      dir,
      watch: createFolderWatch(dir),
      rows: new Map(),
      idle: Promise.resolve(),
    }
    folders.delete(dir)
    folders.set(dir, folder)
    const [oldest] = folders.values()
    if (oldest && folders.size > MOST_FOLDERS) {
      oldest.watch.close()
      folders.delete(oldest.dir)
    }
    return folder
  }

  /** For our own changes: some systems are late to tell of them. */
  const noteChanged = (file: string) => folders.get(dirname(file))?.watch.note(basename(file))

  return {
    /** The index would keep the chat's title and last words until the next start. */
    async noteDeleted(file: string): Promise<void> {
      noteChanged(file)
      const dir = dirname(file)
      const index = hasThreadSummaryIndex(dir) ? await openThreadSummaryIndex(dir) : null
      index?.forget(basename(file))
      index?.close()
    },

    /** The latest chat first; unreadable ones are left out. The rows are everybody's: nobody may change them. */
    async readThreadSummaries(dir: string): Promise<ThreadSummary[]> {
      const folder = folderAt(dir)
      const refreshed = folder.idle.then(() => refresh(folder))
      // What has changed was told once; after a failure the next list looks at every file.
      folder.idle = refreshed.catch(folder.watch.close)
      await refreshed
      return Array.from(folder.rows.values(), ({ summary }) => summary).sort(latestFirst)
    },

    /** The latest chats that the index knows of, each as its file is now. It takes no longer with many chats. */
    async readLatestSummaries(dir: string, count: number): Promise<ThreadSummary[]> {
      const index = hasThreadSummaryIndex(dir) ? await openThreadSummaryIndex(dir) : null
      const rows = index?.latestRows(count) ?? []
      index?.close()
      const found: ThreadSummary[] = []
      const changed = new Map<string, string>()
      for (const row of rows) {
        const version = fileVersion(join(dir, row.file))
        const summary = version === row.version && indexedSummary(row)
        if (summary) found.push(summary)
        else changed.set(row.file, version)
      }
      await readChats(dir, changed, (_file, _version, summary) => summary && found.push(summary))
      return found.sort(latestFirst)
    },

    /** Call it right after a write: neither the next list nor the next start has to read a long chat. */
    async noteWritten(file: string, thread: Thread): Promise<void> {
      const [dir, name] = [dirname(file), basename(file)]
      const row = { version: fileVersion(file), summary: summaryOf(thread) }
      const rows = folders.get(dir)?.rows
      // If `rows` is empty, the next list reads the index.
      if (rows?.size) rows.set(name, row)
      noteChanged(file)
      const index = hasThreadSummaryIndex(dir) ? await openThreadSummaryIndex(dir) : null
      index?.remember(name, row.version, row.summary)
      index?.close()
    },
  }
}

const latestFirst = (one: ThreadSummary, other: ThreadSummary) => other.updatedAt - one.updatedAt

/** An earlier release has indexed chats with their wrong fields; such a chat is read again. */
function indexedSummary({ data }: IndexRow): ThreadSummary | null {
  const summary = jsonOf(data)
  const isSound = isRecord(summary) && hasText(summary.id) && hasText(summary.title)
  return isSound ? (summary as unknown as ThreadSummary) : null
}

async function refresh(folder: Folder): Promise<void> {
  const { dir, watch } = folder
  const changes = await watch.takeChanges()
  const names = changes ?? (await readdir(dir).catch(() => []))
  const files = names.filter(name => name.endsWith('.json'))
  const found = await readRows(folder, files)
  if (!changes) {
    folder.rows = new Map()
    void sweepStaleTempFiles(dir)
    void removeOldAsides(dir)
  }
  for (const file of files) {
    const row = found.get(file)
    if (row) folder.rows.set(file, row)
    else folder.rows.delete(file)
  }
}

async function readRows({ dir, rows }: Folder, files: readonly string[]): Promise<Rows> {
  const found: Rows = new Map()
  /** Versions that aren't in memory, by file. */
  const unknown = new Map<string, string>()
  await forEachInSteps(files, file => {
    const version = fileVersion(join(dir, file))
    const row = rows.get(file)
    if (row?.version === version) found.set(file, row)
    else unknown.set(file, version)
  })
  const hasLostIndex = rows.size > 0 && !hasThreadSummaryIndex(dir)
  if (unknown.size === 0 && !hasLostIndex) return found

  const index = await openThreadSummaryIndex(dir)
  if (index && hasLostIndex) {
    await forEachInSteps(rows, ([file, { version, summary }]) => index.remember(file, version, summary))
  }
  if (index && rows.size === 0) {
    await forEachInSteps(index.rows(), row => {
      const { file, version } = row
      const summary = unknown.get(file) === version && indexedSummary(row)
      if (!summary) return index.forget(file)
      found.set(file, { version, summary })
      unknown.delete(file)
    })
  }
  await readChats(dir, unknown, (file, version, summary) => {
    if (summary) {
      found.set(file, { version, summary })
      index?.remember(file, version, summary)
    } else index?.forget(file)
  })
  index?.close()
  return found
}

/** Tells the summary of each chat as soon as it has been read, and null for one that can't be. */
async function readChats(
  dir: string,
  versions: ReadonlyMap<string, string>,
  tell: (file: string, version: string, summary: ThreadSummary | null) => void,
): Promise<void> {
  const waiting = versions.entries()
  const readers = Array.from({ length: THREAD_SCAN_CONCURRENCY }, async () => {
    for (const [file, version] of waiting) {
      const thread = version ? await readThreadFile(join(dir, file)).catch(() => null) : null
      tell(file, version, thread && summaryOf(thread))
    }
  })
  await Promise.all(readers)
}

function summaryOf(thread: Thread): ThreadSummary {
  const lastTurn = lastTurnOutcome(thread.messages)
  return {
    ...threadSummaryForEvent(thread),
    title: threadTitleForSummary(thread),
    messageCount: thread.messages.length,
    ...(lastTurn && { lastTurn }),
  }
}
