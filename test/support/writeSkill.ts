import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Makes the folder a skill, and answers its manifest's path. */
export function writeSkill(folder: string, text = ''): string {
  const path = join(folder, 'SKILL.md')
  mkdirSync(folder, { recursive: true })
  writeFileSync(path, text)
  return path
}
