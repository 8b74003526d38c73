/** Tells a window when a local project's feed may have changed, so that the tool is never run on a timer. */
import { type FSWatcher, watch } from 'node:fs'
import { join } from 'node:path'
import { isDirectoryAsync } from '../base/files/fileProbes'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import { answered } from './answers'
import type { FeedSetup } from './setup'
import type { KeyedSource } from './source'
import type { ResolveRoot } from './tool/commandRunner'

const WATCH_DEBOUNCE_MS = 750
const FEED_FILE = /^(tasks\.projection\.json|feed[\w.-]*)$/

export interface FolderWatchNeeds {
  resolveRoot: ResolveRoot
  folderSoon: FeedSetup['folderSoon']
  logTelemetry: LogTelemetry
}

export function createFolderWatch({ resolveRoot, folderSoon, logTelemetry }: FolderWatchNeeds) {
  /** The newest request of each window; it has a `stop` once it watches. */
  const requests = new Map<number, { source: KeyedSource; stop?: () => void }>()

  function unwatch(windowId: number) {
    requests.get(windowId)?.stop?.()
    requests.delete(windowId)
    return answered({ watching: false })
  }

  return {
    unwatch,

    /** The feed that is open in a window. */
    openIn: (windowId: number): KeyedSource | undefined => requests.get(windowId)?.source,

    async watch(windowId: number, source: KeyedSource, onChanged: () => void) {
      unwatch(windowId)
      const request: { source: KeyedSource; stop?: () => void } = { source }
      requests.set(windowId, request)
      logTelemetry('feed_opened', { local: source.kind === 'local' })
      const folder = source.kind === 'local' && (await stateFolderOf(source.projectPath))
      if (folder && requests.get(windowId) === request) request.stop = watchStateFolder(folder, onChanged)
      return answered({ watching: Boolean(request.stop) })
    },
  }

  /** A project that is being set up gets its folder in a moment, and its cards one by one. */
  async function stateFolderOf(projectPath: string): Promise<string | null> {
    const root = await resolveRoot(projectPath)
    if (!root) return null
    const folder = join(root, '.nuvro/state')
    return (await folderSoon(root, () => isDirectoryAsync(folder))) ? folder : null
  }
}

/** Answers how to end it. Undefined when the folder can't be watched. */
function watchStateFolder(folder: string, onChanged: () => void): (() => void) | undefined {
  let debounce: NodeJS.Timeout | undefined
  let feedFolder: FSWatcher | undefined

  function noticeChange() {
    clearTimeout(debounce)
    debounce = setTimeout(onChanged, WATCH_DEBOUNCE_MS)
  }

  /** Watches anew: the folder may have come only now, or have been replaced. */
  function watchFeedFolder() {
    feedFolder?.close()
    feedFolder = tryWatch(join(folder, 'feed'), noticeChange)
  }

  const stateFolder = tryWatch(folder, name => {
    if (name === 'feed') watchFeedFolder()
    if (!name || FEED_FILE.test(name)) noticeChange()
  })
  if (!stateFolder) return
  watchFeedFolder()
  return () => {
    clearTimeout(debounce)
    stateFolder.close()
    feedFolder?.close()
  }
}

function tryWatch(folder: string, onEvent: (name: string | null) => void): FSWatcher | undefined {
  try {
    return watch(folder, { persistent: false }, (_, name) => onEvent(name)).on('error', () => {})
  } catch {
    // The feed can still be read; it only doesn't refresh by itself.
  }
}
