import type { Workbench } from '../frame'
import type { ChatHooks } from './model'

/** Puts breadcrumbs from the project's own files before a message that asks for a fix or about loops. */
export function contextPackHooks({ bridge, projects }: Workbench): ChatHooks {
  /** It stays as it is for the whole run, so no later turn has to wait for the answer. */
  let isSwitchedOff = false
  return {
    async surroundPrompt(text, { projectId, threadId, userText: message }) {
      const cwd = projects.find(projectId)?.path
      if (isSwitchedOff || !cwd) return text
      // The engine finds its way without it.
      const pack = await bridge.buildLocalContextPack({ cwd, message, threadId }).catch(() => undefined)
      isSwitchedOff = pack?.enabled === false
      return pack?.content ? `${pack.content}\n\n---\n\n${text}` : text
    },
  }
}
