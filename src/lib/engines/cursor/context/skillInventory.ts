/** The person's skills as the agent gets to know them: their names, and two files in which it can look them up. */
import { mkdir, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { tarquenDir } from '../../../application/dataFolder'
import { pathExistsAsync } from '../../../base/files/fileProbes'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { walkSkillManifestFiles } from '../../skills/skillFiles'
import type { SkillManifest } from '../../skills/skillManifests'

const CURSOR_NUVRO_SKILLS_FILE = 'cursor-nuvro-skills.json'
const CURSOR_NUVRO_SKILLS_COMPACT_FILE = 'cursor-nuvro-skills.compact.json'

export interface SkillInventory {
  /** Sorted. The command-line tool knows skills that have no manifest here. */
  names: string[]
  manifests: SkillManifest[]
  /** Empty as long as the files have not been written. */
  inventoryPath: string
  compactInventoryPath: string
  metadata: InventoryMetadata
  freshness: SkillFreshness | null
}

type InventoryMetadata = Awaited<ReturnType<typeof cursorSkillInventoryMetadata>>

/** Changes when a manifest is added, removed or written. */
export interface SkillFreshness {
  manifestFileCount: number
  latestManifestMtimeMs: number
}

export const NO_SKILLS: SkillInventory = {
  names: [],
  manifests: [],
  inventoryPath: '',
  compactInventoryPath: '',
  metadata: {
    roots: [],
    rootCount: 0,
    rawManifestCount: 0,
    symlinkAwareRawManifestCount: 0,
    duplicateSourceSkillCount: 0,
  },
  freshness: null,
}

export const inventoryFiles = (home: string) => ({
  inventoryPath: join(tarquenDir(home), CURSOR_NUVRO_SKILLS_FILE),
  compactInventoryPath: join(tarquenDir(home), CURSOR_NUVRO_SKILLS_COMPACT_FILE),
})

export async function cursorSkillManifestFreshness(roots: readonly string[]): Promise<SkillFreshness> {
  const files: string[] = []
  for (const root of roots) await walkSkillManifestFiles(root, files)
  const found = await Promise.all(files.map(file => stat(file).catch(() => null)))
  const latestManifestMtimeMs = Math.max(0, ...found.map(file => file?.mtimeMs ?? 0))
  return { manifestFileCount: files.length, latestManifestMtimeMs }
}

export const cursorSkillManifestFreshnessKey = (freshness: SkillFreshness | null): string =>
  freshness ? `${freshness.manifestFileCount}:${Math.round(freshness.latestManifestMtimeMs)}` : ''

export async function cursorSkillInventoryMetadata(
  roots: readonly string[],
  manifests: readonly SkillManifest[],
) {
  const walks = await Promise.all(roots.map(root => walkSkillManifestFiles(root)))
  return {
    roots: await Promise.all(
      roots.map(async root => ({ path: resolve(root), exists: await pathExistsAsync(root) })),
    ),
    rootCount: roots.length,
    rawManifestCount: manifests.length + manifests.flatMap(({ otherPaths = [] }) => otherPaths).length,
    symlinkAwareRawManifestCount: walks.flat().length,
    duplicateSourceSkillCount: manifests.filter(({ otherPaths }) => otherPaths).length,
  }
}

/** The inventory with the paths of its files; as it was when there is nothing to write or the writing fails. */
export async function writeCursorNuvroSkillInventory(
  home: string,
  skills: SkillInventory,
): Promise<SkillInventory> {
  const { names, manifests, metadata } = skills
  if (names.length === 0) return skills
  const files = inventoryFiles(home)
  const { inventoryPath, compactInventoryPath } = files
  const head = { ok: true, updatedAt: new Date().toISOString(), count: names.length, skills: names }
  const write = (path: string, own: object) =>
    writeFileAtomic(path, JSON.stringify({ ...head, ...own, ...metadata }, null, 2))
  try {
    await mkdir(tarquenDir(home), { recursive: true })
    await Promise.all([
      write(inventoryPath, { manifests, compactInventoryPath }),
      write(compactInventoryPath, {
        manifests: manifests.map(({ otherPaths: _left, ...row }) => row),
        fullInventoryPath: inventoryPath,
      }),
    ])
    return { ...skills, ...files }
  } catch {
    // The agent still gets the names.
    return skills
  }
}
