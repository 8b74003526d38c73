import { jsonOf } from '../../../lib/base/json/json'
import { windowStorage } from '../../windowStorage'

const KEY = 'tarquen:recent-projects:v1'
const MOST = 12

/** The latest first, of all windows. */
export function recentProjectIds(): unknown[] {
  const stored = jsonOf(windowStorage.read(KEY) ?? '')
  return Array.isArray(stored) ? stored : []
}

export function noteRecentProject(projectId: string): void {
  const others = recentProjectIds().filter(id => id !== projectId)
  windowStorage.write(KEY, JSON.stringify([projectId, ...others].slice(0, MOST)))
}
