/** The file from which the next launch restores the windows. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { WindowChatTabs } from '../../../types'
import { inFileQueue, type QueueFileOperation } from '../../base/files/fileQueue'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { listOf, recordOf } from '../../base/json/fields'
import { windowIdentifier } from '../windowTarget'
import { cleanChatTabs } from './chatTabs'
import type { Rectangle } from './grid'
import { validBounds } from './placement'

export interface SavedWindow {
  /** The window's bounds in its normal state, not those of a maximized, minimized or full-screen one. */
  bounds: Rectangle
  maximized?: true
  projectId: string
  threadId: string
  draftOwner?: string
  chatTabs?: WindowChatTabs
  /** The same in both windows of a pair. */
  splitId?: string
  beforeSplit?: Rectangle
}

export interface LayoutFile {
  /** Synchronous, but called only once: the first window needs it. */
  read(): SavedWindow[]
  /** If it fails, the old file is unchanged. */
  write(windows: SavedWindow[]): Promise<void>
}

const LAYOUT_FILE = 'window-layout.json'
const MAX_RESTORE = 8

export function createLayoutFile(folder: string, queueFileOperation: QueueFileOperation): LayoutFile {
  const file = join(folder, LAYOUT_FILE)
  return {
    read() {
      try {
        const { windows } = recordOf(JSON.parse(readFileSync(file, 'utf8')))
        return listOf(windows).flatMap(savedWindow).slice(0, MAX_RESTORE)
      } catch {
        // Without a readable file, the application opens as at its first start.
        return []
      }
    },
    write(windows) {
      const text = JSON.stringify({ version: 1, windows })
      return inFileQueue(queueFileOperation, file, () => writeFileAtomic(file, text))
    },
  }
}

/** False for copies started by agents and tests, which must not change the person's layout. */
export const keepsLayout = (env: NodeJS.ProcessEnv, agentRun: boolean): boolean =>
  !agentRun &&
  ![env.TARQUEN_AGENT_RUN, env.TARQUEN_AGENT_ACTIVITY_SMOKE, env.TARQUEN_BACKGROUND_WINDOW].includes('1')

function savedWindow(entry: unknown): SavedWindow | [] {
  const fields = recordOf(entry)
  const bounds = validBounds(fields.bounds)
  if (!bounds) return []
  return {
    bounds,
    maximized: fields.maximized === true || undefined,
    projectId: windowIdentifier(fields.projectId),
    threadId: windowIdentifier(fields.threadId),
    draftOwner: windowIdentifier(fields.draftOwner) || undefined,
    chatTabs: cleanChatTabs(fields.chatTabs),
    splitId: windowIdentifier(fields.splitId) || undefined,
    beforeSplit: validBounds(fields.beforeSplit),
  }
}
