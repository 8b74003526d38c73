import { resolve } from 'node:path'
import { resolveProjectDirectoryAsync } from '../../../projects/projectPaths'
import type { CursorNeeds } from '../cursor'
import type { ToolContexts } from './toolContext'

/** Answers the skills that the next turn in the folder will be told of, which then finds them loaded. */
export function createSkillListing({ account, neighbours }: CursorNeeds, toolContexts: ToolContexts) {
  return async function listCursorNuvroSkills(named?: string) {
    const cwd = resolve(
      (await resolveProjectDirectoryAsync(named)) ?? (await account.defaultConfigCwdAsync()),
    )
    const google = await neighbours.google.currentGoogleContext()
    const { skills, loadedAt } = await toolContexts.loadFor(google, cwd, { skills: true })
    return {
      ok: true,
      skills: skills.names,
      manifests: skills.manifests,
      manifestCount: skills.manifests.length,
      ...skills.metadata,
      skillFreshness: skills.freshness,
      skillInventoryPath: skills.inventoryPath,
      skillCompactInventoryPath: skills.compactInventoryPath,
      cwd,
      cachedAt: loadedAt,
    }
  }
}
