/** The skills and commands of a project, as the main process finds them. */
import type { Bridge } from '../../../../../bridge/page'
import { ACTIVE_PROJECT_KEY } from '../../../frame/workbench/activeProjectKey'
import { windowStorage } from '../../../windowStorage'
import type { InvokedSkill, SlashCommand } from './slashCommands'

const FAILED = 'Could not load this skill. Try again.'
const LIST_FAILED = 'Could not load skills. Try again.'

export type Skills = ReturnType<typeof createSkills>

export function createSkills(
  bridge: Pick<Bridge, 'readSlashSkill' | 'listSlashCommands' | 'listProjects' | 'getConfig'>,
) {
  return {
    /** Nothing when no skill has this name. Rejects with what the person can be told. */
    async readSkill(projectPath: string, name: string): Promise<InvokedSkill | undefined> {
      const answer = await bridge.readSlashSkill(projectPath, name).catch(error => {
        throw error instanceof Error ? error : new Error(FAILED)
      })
      if (!answer.ok) throw new Error(answer.error || FAILED)
      const { found, name: foundName, path, content } = answer
      return found && foundName && path && content !== undefined
        ? { name: foundName, path, content }
        : undefined
    },

    async listCommands(projectPath: string, refresh: boolean): Promise<readonly SlashCommand[]> {
      const answer = await bridge.listSlashCommands(projectPath, refresh).catch(() => {
        throw new Error(LIST_FAILED)
      })
      if (!answer.ok) throw new Error(answer.error || LIST_FAILED)
      return answer.commands ?? []
    },

    /** For a chat that has no project: the folder in which its skills lie. Empty when there is none. */
    async resolveProjectPath(): Promise<string> {
      try {
        const activeId = windowStorage.read(ACTIVE_PROJECT_KEY)
        const projects = await bridge.listProjects()
        if (projects.length === 0) return (await bridge.getConfig()).cwd
        const active = projects.find(({ id, path }) => id === activeId && path)
        return (active ?? projects.find(({ path }) => path))?.path ?? ''
      } catch {
        return ''
      }
    },
  }
}
