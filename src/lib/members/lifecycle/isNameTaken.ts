import { HOME_PLAYER_NAME } from '../../homePlayer/identity'
import { FRONT_DOOR_SLUG, HOME_PLAYER_SLUG } from '../identity'
import { readLocalProjectTeam } from '../roster/localTeam'
import { listArchivedMembers } from './archiveEntries'
import { teammateNameMatches } from './memberName'

/** The two members of every project, with or without a folder. */
const EVERYWHERE = [
  { slug: FRONT_DOOR_SLUG, name: FRONT_DOOR_SLUG },
  { slug: HOME_PLAYER_SLUG, name: HOME_PLAYER_NAME },
]

/** People call a member by name or slug, so neither may mean two of them, also once an archived one is back. */
export async function isNameTaken(root: string, wanted: string[], ownSlug?: string): Promise<boolean> {
  const members = [...EVERYWHERE, ...(await readLocalProjectTeam(root)), ...(await listArchivedMembers(root))]
  return members
    .filter(({ slug }) => slug !== ownSlug)
    .flatMap(({ slug, name }) => [slug, name])
    .some(taken => wanted.some(name => teammateNameMatches(name, taken)))
}
