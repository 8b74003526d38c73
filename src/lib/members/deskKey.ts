import { capitalizeLabel } from '../base/text/capitalizeLabel'
import { HOME_PLAYER_NAME, HOME_PLAYER_SLUG } from '../homePlayer/identity'

/** Names the chat that a person has with a teammate in a project. A new such chat has it as its id. */
export const memberDeskThreadId = (projectId: string, memberSlug: string): string =>
  `desk_${projectId}_team_${memberSlug.replace(/[^\w-]/g, '_')}`

/** A name for a member of whom only the slug is known. */
export const memberThreadLabel = (slug: string): string =>
  slug === HOME_PLAYER_SLUG
    ? HOME_PLAYER_NAME
    : slug.split(/[-_]+/).filter(Boolean).map(capitalizeLabel).join(' ') || 'Team member'

/** The name under which the team lists a member, who may not be in the list yet. */
export const listedMemberName = (members: readonly { slug: string; name: string }[], slug: string): string =>
  members.find(member => member.slug === slug)?.name || memberThreadLabel(slug)
