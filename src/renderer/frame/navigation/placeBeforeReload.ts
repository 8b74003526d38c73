/** Keeps a window's place over a reload of its page. The session's storage is each window's own, and ends with it. */
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import { normalizeMainView } from '../mainView'
import type { Place } from './navigation'

const KEY = 'tarquen:place:v1'

export function placeBeforeReload(): Place | undefined {
  try {
    const stored = jsonOf(sessionStorage.getItem(KEY) ?? '')
    if (!isRecord(stored)) return undefined
    const { mainView, projectId, threadId, memberSlug = '', panels, splitChat } = stored
    return {
      mainView: normalizeMainView(String(mainView)),
      projectId: String(projectId),
      threadId: String(threadId),
      memberSlug: String(memberSlug),
      panels: Array.isArray(panels) ? panels : [],
      splitChat: isRecord(splitChat)
        ? { projectId: String(splitChat.projectId), threadId: String(splitChat.threadId) }
        : undefined,
    }
  } catch {
    return undefined
  }
}

export function keepPlace(place: Place): void {
  try {
    sessionStorage.setItem(KEY, JSON.stringify(place))
  } catch {
    // If this fails, a reload loses the place.
  }
}
