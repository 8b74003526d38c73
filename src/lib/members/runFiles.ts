/** What the command-line tool leaves of a member's wakes and loops, in the project's folder of runs. */
import { join } from 'node:path'
import { createSingleFlights } from '../base/async/singleFlight'
import { readdir } from '../projects/ownFiles'
import { RUNS_FOLDER } from '../projects/runsFolder'
import { listLocalMemberSlugsForProject } from './roster/localTeam'

/** Listing a team asks for all members at once. */
const shareListing = createSingleFlights<[names: string[], team: string[]]>()

/** Paths within the project, sorted by name. The files of "ada-two" begin like those of "ada". */
export async function listMemberRunFiles(root: string, slug: string, kind: 'wake' | 'loop') {
  const [names, team] = await shareListing(`${kind}:${root}`, () =>
    Promise.all([filesOfKind(join(root, RUNS_FOLDER), kind), listLocalMemberSlugsForProject(root)]),
  )
  const prefixOf = (member: string) => `member-${kind}-${member}-`
  const own = prefixOf(slug)
  const ofNamesakes = team.filter(other => other.startsWith(`${slug}-`)).map(prefixOf)
  return names
    .filter(name => name.startsWith(own) && name.endsWith('.json'))
    .filter(name => !ofNamesakes.some(prefix => name.startsWith(prefix)))
    .sort()
    .map(name => join(RUNS_FOLDER, name))
}

/** The receipts of years lie beside them, and each member would look through all of those. */
async function filesOfKind(folder: string, kind: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  return names.filter(name => name.startsWith(`member-${kind}-`))
}
