import { capitalizeLabel } from '../base/text/capitalizeLabel'

/** Names the chat that a person has with a teammate in a project. A new such chat has it as its id. */
export const memberDeskThreadId = (projectId: string, memberSlug: string): string =>
  `desk_${projectId}_team_${memberSlug.replace(/[^\w-]/g, '_')}`

/** A name for a member of whom only the slug is known. */
export const memberThreadLabel = (slug: string): string =>
  slug.split(/[-_]+/).filter(Boolean).map(capitalizeLabel).join(' ') || 'Team member'
