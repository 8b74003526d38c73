/** What the composer offers after a slash: the goal command, a project's skills, and the person's own commands. */
import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { lineStart } from '../../lib/base/text/plainText'
import {
  type CommandPlaces,
  listCustomSlashCommands,
  readCustomSlashCommand,
} from '../../lib/chat/commands/customCommands'
import type { SlashSkills } from '../../lib/chat/commands/neighbours'
import { resolveProjectDirectoryAsync } from '../../lib/projects/projectPaths'

const GOAL = { name: 'goal', description: 'Start a goal with the selected local engine' }
const FIX = { name: 'fix', description: 'Have a problem fixed, reviewed and merged while you keep chatting' }

export interface SlashCommandsNeeds {
  bridge: MainBridge
  places: CommandPlaces
  skills: SlashSkills
  offersFixes?: () => Promise<boolean>
}

export function slashCommandsFeature({ bridge, places, skills, offersFixes }: SlashCommandsNeeds): void {
  bridge.handle('listSlashCommands', async ({ projectPath, refresh }) => {
    const folder = await resolveProjectDirectoryAsync(projectPath)
    if (!folder) return { ...refuse('Select a project to load its skills.'), commands: [] }
    try {
      const lists = await Promise.all([skills.list(folder, refresh), listCustomSlashCommands(folder, places)])
      const commands = [GOAL, ...((await offersFixes?.()) ? [FIX] : []), ...lists.flat()]
        .filter(({ name }, at, all) => name && all.findIndex(other => other.name === name) === at)
        .map(({ name, description }) => ({ name, description: capSlashCommandDescription(description) }))
      return { ok: true, commands }
    } catch {
      return { ...refuse('Could not load skills. Try again.'), commands: [] }
    }
  })

  bridge.handle('readSlashSkill', async ({ projectPath, name }) => {
    const folder = await resolveProjectDirectoryAsync(projectPath)
    if (!folder) return refuse('Select a project to use a skill.')
    try {
      const skill = await skills.read(folder, name)
      if (skill.found) return skill
      const command = await readCustomSlashCommand(folder, name, places)
      if (!command) return { ok: true, found: false }
      const { description, template: content, file: path } = command
      return { ok: true, found: true, name: command.name, description, content, path }
    } catch {
      return refuse('Could not read this skill. Reload skills and try again.')
    }
  })
}

const capSlashCommandDescription = (text: string): string =>
  lineStart(text.trim().replace(/^(["'])(.*)\1$/s, '$2'), 120)
