import type { Workbench } from '../frame'
import type { ChatHooks } from './model'

/** Breadcrumbs from the project's own files, for a message that asks for a fix or about loops. */
export function contextPackNote({ bridge, projects }: Workbench): ChatHooks['noteFor'] {
  /** The setting can't change during a run, so later turns needn't ask. */
  let isSwitchedOff = false
  return async ({ projectId, threadId, userText: message }) => {
    const cwd = projects.find(projectId)?.path
    if (isSwitchedOff || !cwd) return undefined
    // The engine finds its way without it.
    const pack = await bridge.buildLocalContextPack({ cwd, message, threadId }).catch(() => undefined)
    isSwitchedOff = pack?.enabled === false
    return pack?.content
  }
}
