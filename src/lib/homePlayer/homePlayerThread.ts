import type { Thread } from '../../types'
import { recordOf } from '../base/json/fields'
import { HOME_PLAYER_SLUG } from './identity'

/** Such a chat stays on this computer: no engine reads it, and the project holds no copy. */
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
