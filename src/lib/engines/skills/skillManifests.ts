/** The installed skills as one list, in which a name stands once. */
import { isAbsolute, relative, sep } from 'node:path'
import { cursorSkillRoots, type SkillPlaces, walkSkillManifestFiles } from './skillFiles'
import { skillFrontmatter } from './skillFrontmatter'

/** What would be empty is left out. */
export interface SkillManifest {
  name: string
  path: string
  /** What its manifests call it, where that isn't its name. */
  aliases?: string[]
  description?: string
  /** Later manifests of the same name. */
  otherPaths?: string[]
}

interface Source {
  path: string
  name: string
  description: string
}

export async function discoverCursorLocalSkillManifests(
  places: SkillPlaces,
  workDir?: string,
): Promise<SkillManifest[]> {
  const roots = await cursorSkillRoots(places, workDir)
  const sourcesByName = new Map<string, [Source, ...Source[]]>()
  for (const root of roots) {
    for (const path of await walkSkillManifestFiles(root)) {
      const name = skillNameFromManifest(path, roots)
      if (!name) continue
      const source = { path, ...(await skillFrontmatter(path)) }
      const earlier = sourcesByName.get(name)
      sourcesByName.set(name, earlier ? [...earlier, source] : [source])
    }
  }
  return [...sourcesByName]
    .map(([name, sources]) => merged(name, sources))
    .sort((one, other) => one.name.localeCompare(other.name))
}

/** A skill is named after its folders below the first root that holds it; one of a plug-in is `plug-in:skill`. */
export function skillNameFromManifest(path: string, roots: readonly string[]): string {
  for (const root of roots) {
    const below = relative(root, path)
    const segments = below.split(sep)
    if (segments.length < 2 || segments[0] === '..' || isAbsolute(below)) continue
    const skills = segments.indexOf('skills')
    if (skills >= 1) return `${segments[Math.max(0, skills - 2)]}:${segments[skills + 1]}`
    const folders = segments.slice(0, -1)
    return (folders[0] === '.system' && folders.length > 1 ? folders.slice(1) : folders).join('/')
  }
  return ''
}

function merged(name: string, sources: [Source, ...Source[]]): SkillManifest {
  const { path } = sources[0]
  const others = (field: 'name' | 'path', own: string) =>
    [...new Set(sources.map(source => source[field]))].filter(value => value && value !== own).sort()
  const aliases = others('name', name)
  const otherPaths = others('path', path)
  const description = sources.find(source => source.description)?.description
  return {
    name,
    path,
    ...(aliases.length > 0 && { aliases }),
    ...(description && { description }),
    ...(otherPaths.length > 0 && { otherPaths }),
  }
}
