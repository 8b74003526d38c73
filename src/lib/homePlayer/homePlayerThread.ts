import type { Thread } from '../../types'
import { recordOf } from '../base/json/fields'
import { HOME_PLAYER_SLUG } from './identity'

/** What is said in such a chat stays on this computer: no engine reads it, and no copy lies in the project. */
export function isHomePlayerThread({
  id,
  backend,
  nuvroContext,
}: Pick<Thread, 'id' | 'backend' | 'nuvroContext'>): boolean {
  const { teamMember, memberSlug } = recordOf(nuvroContext)
  return (
    [teamMember, memberSlug].includes(HOME_PLAYER_SLUG) ||
    backend === 'home' ||
    id.endsWith(`_team_${HOME_PLAYER_SLUG}`)
  )
}
