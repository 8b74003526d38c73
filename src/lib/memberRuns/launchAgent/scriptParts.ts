/** What the script that installs a member's agent shares with the one that the agent runs. */
import { join, resolve } from 'node:path'
import { type Fields, finiteNumber, recordOf, textOf } from '../../base/json/fields'
import { isoFileStamp } from '../../base/text/timeTexts'
import { memberLoopSlug } from '../../members/identity'
import { mkdir, writeFileAtomic } from '../../projects/ownFiles'
import { readProjectJson } from '../../projects/projectJson'
import { runsFolder } from '../../projects/runsFolder'
import { KEEP_WORKING_MAX_WALL_SECONDS } from '../alwaysOn/policy'
import { projectMemberLoopsStatePath } from '../loopFiles'
import { cleanSlug } from '../spend/spendFiles'

export const MEMBER_OPTIONS = {
  project: { type: 'string' },
  member: { type: 'string' },
  'max-wall': { type: 'string' },
} as const

/** `row` is the member's in the state file; a file that can't be read has none, so nothing starts. */
export async function memberFromArguments(values: Fields) {
  const project = resolve(textOf(values.project))
  const rows = recordOf(
    recordOf(await readProjectJson(project, projectMemberLoopsStatePath(project))).members,
  )
  const exact = memberLoopSlug(textOf(values.member))
  // A folder made by hand may have capitals, and its row has them too.
  const slug = Object.hasOwn(rows, exact) ? exact : cleanSlug(textOf(values.member))
  if (!slug) throw new Error('--member <slug> is required')
  const maxWallSeconds = numberAtLeast(60, values['max-wall'], KEEP_WORKING_MAX_WALL_SECONDS)
  return { project, slug, maxWallSeconds, row: rows[slug] ?? null }
}

/** 0 counts as no number. */
export const numberAtLeast = (least: number, value: unknown, otherwise: number): number =>
  Math.max(least, finiteNumber(value) || otherwise)

/** Answers its path. */
export async function writeAgentReceipt(project: string, name: string, receipt: { kind: string } & Fields) {
  const { kind, ...fields } = receipt
  const at = new Date()
  const path = join(runsFolder(project), `${name}-${isoFileStamp(at)}.json`)
  await mkdir(runsFolder(project), { recursive: true })
  await writeFileAtomic(path, JSON.stringify({ kind, createdAt: at.toISOString(), ...fields }, null, 2))
  return path
}
