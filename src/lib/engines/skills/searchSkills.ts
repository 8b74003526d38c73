import type { SkillManifest } from './skillManifests'

/** The skills that mention any of the words, the best first. A word in a name counts twice. */
export function searchSkills(skills: readonly SkillManifest[], query: string): SkillManifest[] {
  const words = query.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
  const hitsIn = (text: string) => words.filter(word => text.toLowerCase().includes(word)).length
  const scoreOf = ({ name, aliases = [], description = '' }: SkillManifest) =>
    2 * hitsIn([name, ...aliases].join(' ')) + hitsIn(description)
  return skills.filter(skill => scoreOf(skill) > 0).sort((one, other) => scoreOf(other) - scoreOf(one))
}
