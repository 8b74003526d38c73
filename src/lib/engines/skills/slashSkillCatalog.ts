/** The skills that the composer offers behind a slash. A window names a skill, never a file. */
import { stat } from 'node:fs/promises'
import { createSharedResultCache } from '../../backend/sharedResultCache'
import { readFileStart } from '../../base/files/readFilePrefix'
import type { SkillManifest } from './skillManifests'

const LARGEST_SKILL_BYTES = 131_072
const TOO_LARGE = 'This skill is too large to load.'
const SKILL_NAME = /^[\w:/-]+$/

export type SlashSkill =
  { ok: true; found: false } | { ok: true; found: true; name: string; path: string; content: string }

export type SlashSkillCatalog = ReturnType<typeof createSlashSkillCatalog>

export function createSlashSkillCatalog(
  discover: (folder: string) => Promise<SkillManifest[]>,
  { ttlMs = 30_000, now = Date.now } = {},
) {
  const cache = createSharedResultCache<SkillManifest[]>({ ttlMs, now })
  const manifestsOf = (folder: string) => cache.get(folder, () => discover(folder))

  return {
    async list(folder: string, refresh = false) {
      if (refresh) cache.invalidate(folder)
      return (await manifestsOf(folder)).map(({ name, description = '' }) => ({ name, description }))
    },

    async read(folder: string, name: string): Promise<SlashSkill> {
      const manifests = SKILL_NAME.test(name) ? await manifestsOf(folder) : []
      const path = manifests.find(manifest => manifest.name === name)?.path
      if (!path) return { ok: true, found: false }
      const bytes = (await stat(path)).isFile() && (await readFileStart(path, LARGEST_SKILL_BYTES + 1))
      if (!bytes || bytes.length > LARGEST_SKILL_BYTES) throw new Error(TOO_LARGE)
      return { ok: true, found: true, name, path, content: bytes.toString() }
    },
  }
}
