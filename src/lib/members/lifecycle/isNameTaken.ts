import { HOME_PLAYER_NAME } from '../../homePlayer/identity'
import { FRONT_DOOR_SLUG } from '../identity'
import { readLocalProjectTeam } from '../roster/localTeam'
import { listArchivedMembers } from './archiveEntries'
import { teammateNameMatches } from './memberName'

const FIXED_NAMES = [FRONT_DOOR_SLUG, HOME_PLAYER_NAME]

/** People call a member by name or slug, so neither may mean two of them, also once an archived one is back. */
export async function isNameTaken(root: string, name: string, ownSlug: string): Promise<boolean> {
  const members = [...(await readLocalProjectTeam(root)), ...(await listArchivedMembers(root))]
  const others = members.filter(({ slug }) => slug !== ownSlug)
  return [...FIXED_NAMES, ...others.flatMap(other => [other.name, other.slug])].some(taken =>
    teammateNameMatches(name, taken),
  )
}
