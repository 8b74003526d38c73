/** The skills that are installed for a folder. */
import { discoverCursorLocalSkillManifests } from '../../lib/engines/skills/skillManifests'
import { createSlashSkillCatalog, type SlashSkillCatalog } from '../../lib/engines/skills/slashSkillCatalog'
import type { Areas } from '..'

export function assembleSkills({ launch: { home, env } }: Areas): SlashSkillCatalog {
  return createSlashSkillCatalog(folder => discoverCursorLocalSkillManifests({ home, env }, folder))
}
