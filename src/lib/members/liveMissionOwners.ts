import { join } from 'node:path'
import { type Fields, textOf } from '../base/json/fields'
import { readJsonLinesFile } from '../projects/ownFiles'

const ENDED = /^(completed?|cancell?ed|stopped|archived|failed)$/i

export const readLiveMissionOwners = async (root: string): Promise<string[]> =>
  liveMissionOwners(await readJsonLinesFile(join(root, '.nuvro/state/missions.jsonl')))

/** Who has a mission that hasn't ended. A later line about a mission changes the fields that it names. */
export function liveMissionOwners(lines: Fields[]): string[] {
  const missions = new Map<unknown, Fields>()
  for (const line of lines) if (line.id) missions.set(line.id, { ...missions.get(line.id), ...line })
  const live = [...missions.values()].filter(({ status, state }) => !ENDED.test(textOf(status || state)))
  return [...new Set(live.map(({ owner }) => textOf(owner)).filter(Boolean))]
}
