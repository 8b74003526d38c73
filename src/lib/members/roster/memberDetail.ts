import type { ProjectTeamMember } from '../../../types'

/** The line under a member's name. */
export const memberDetail = ({ role, description, source, fallbackReason }: ProjectTeamMember): string =>
  [
    role || description || 'Team member',
    sourceLabel(source),
    fallbackReason && `Backend unavailable: ${fallbackReason}`,
  ]
    .filter(Boolean)
    .join(' · ')

export const sourceLabel = (source: ProjectTeamMember['source']): string =>
  source === 'backend' ? 'Backend member' : 'Local MEMBER.md'
