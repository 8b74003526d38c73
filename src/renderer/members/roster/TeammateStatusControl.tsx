import type { ProjectTeamMember } from '../../../types'
import { teammatePresence } from './presence'

export interface TeammateStatusControlProps {
  member: ProjectTeamMember
  working: boolean
  open: boolean
  onClick: () => void
}

export function TeammateStatusControl({ member, working, open, onClick }: TeammateStatusControlProps) {
  const { kind, label } = teammatePresence(member, working)
  return (
    <button
      type="button"
      className="members-status"
      data-presence={kind}
      data-working={kind === 'working' ? '' : undefined}
      aria-label={`${member.name}: ${label}. Open teammate dashboard`}
      aria-expanded={open}
      title={`Continuous work ${member.alwaysOn.on ? 'on' : 'off'}. ${label}. Open dashboard`}
      onClick={onClick}
    >
      <span>{kind === 'waiting' && '!'}</span>
    </button>
  )
}
