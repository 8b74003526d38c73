/** The skills that are installed for a folder. */
import { discoverCursorLocalSkillManifests } from '../../lib/engines/skills/skillManifests'
import { createSlashSkillCatalog, type SlashSkillCatalog } from '../../lib/engines/skills/slashSkillCatalog'
import type { Areas } from '..'

export function assembleSkills({ launch: { home, env }, security }: Areas): SlashSkillCatalog {
  const places = { home, env, isTrusted: security.folderTrust.isTrusted }
  return createSlashSkillCatalog(folder => discoverCursorLocalSkillManifests(places, folder))
}
