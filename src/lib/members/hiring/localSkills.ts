import { join } from 'node:path'
import { readdir, readText } from '../../projects/ownFiles'
import type { LocalSkill } from './memberDraft'

/** The project's own skills, which a member can be given. What can't be read is no skill. */
export async function loadLocalSkills(root: string): Promise<LocalSkill[]> {
  const folder = join(root, 'nuvro/skills')
  const skills = await Promise.all(
    (await readdir(folder).catch(() => [])).map(async entry => {
      const text = await readText(join(folder, entry, 'SKILL.md')).catch(() => null)
      if (text === null) return []
      const field = (key: string) => new RegExp(`^${key}:(.*)$`, 'm').exec(text)?.[1]?.trim() ?? ''
      return [{ name: field('name') || entry, description: field('description') }]
    }),
  )
  return skills.flat()
}
