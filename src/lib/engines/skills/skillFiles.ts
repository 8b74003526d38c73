/** Where skills are installed. A skill is a folder with a manifest; what can't be read is passed over. */
import { readdir, realpath } from 'node:fs/promises'
import { delimiter, join, resolve } from 'node:path'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { isForeign, projectsHolding } from '../../projects/ownFolders'
import type { FolderTrust } from '../../security/folderTrust/folderTrust'

const MANIFEST = 'SKILL.md'

const MOST_MANIFESTS = 300
const DEEPEST_LEVEL = 9
const SKIPPED = ['node_modules', '.git']

export interface SkillPlaces {
  home: string
  env: NodeJS.ProcessEnv
  isTrusted: FolderTrust['isTrusted']
}

/** The earlier root wins where two skills have one name: the project's in a trusted folder, else the person's. */
export async function cursorSkillRoots(
  { home, env, isTrusted }: SkillPlaces,
  workDir?: string,
): Promise<string[]> {
  const named = (env.CURSOR_NUVRO_SKILL_ROOTS ?? '').split(delimiter).flatMap(root => root.trim() || [])
  if (named.length > 0) return named
  const own = ['.nuvro/skills', '.codex/skills', '.codex/plugins/cache'].map(folder => join(home, folder))
  const theirs = workDir ? [resolve(workDir, 'nuvro/skills')] : []
  const usual = workDir && (await isTrusted(workDir)) ? [...theirs, ...own] : [...own, ...theirs]
  const exists = await Promise.all(usual.map(pathExistsAsync))
  return usual.filter((_, index) => exists[index])
}

/** Adds the manifests below the root to the list, each by the path on which it was reached, until the list is full. */
export async function walkSkillManifestFiles(root: string, files: string[] = []): Promise<string[]> {
  const visited = new Set<string>()
  // The person's own skills may be links to anywhere; a project's must lie in it.
  const isOfProject = projectsHolding(root).length > 0

  async function walk(folder: string, level: number): Promise<void> {
    if (level > DEEPEST_LEVEL) return
    const real = await realpath(folder).catch(() => null)
    if (real === null || visited.has(real) || (isOfProject && (await isForeign(folder)))) return
    visited.add(real)
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (files.length >= MOST_MANIFESTS) return
      if (SKIPPED.includes(entry.name)) continue
      const path = join(folder, entry.name)
      if (entry.isFile() && entry.name === MANIFEST) files.push(path)
      else if (entry.isDirectory() || entry.isSymbolicLink()) await walk(path, level + 1)
    }
  }

  if (root) await walk(root, 0)
  return files
}
