import { X } from 'lucide-react'
import { memberDetail } from '../../../lib/members/roster/memberDetail'
import { DEFAULT_MEMBER, HOME_PLAYER } from '../../chat/desks/deskThreads'
import { useActiveProject, useWorkbench } from '../../frame'
import { IconButton } from '../../ui'
import { teammatePresence } from '../roster/presence'
import type { RosterRow } from '../roster/rosterRows'
import { TeammatePortrait } from '../roster/TeammatePortrait'
import { useRosterRows } from '../roster/useRosterRows'
import { teamScreenOf } from '../teamScreen'
import { ArchiveSection } from './ArchiveSection'
import { DreamSection } from './DreamSection'
import './dashboard.css'
import { FeedbackSection } from './FeedbackSection'
import { FilesSection } from './FilesSection'
import { MemberSettingsScreen } from './MemberSettingsScreen'
import { ProposalSection } from './ProposalSection'
import { WorkSection } from './WorkSection'

export interface TeammateProps {
  projectId: string
  projectPath: string
  member: RosterRow
}

/** Beside a teammate's chat: all that can be done with it other than talking. */
export function TeammateDashboard({ projectId, slug }: { projectId: string; slug: string }) {
  const { setDashboardOpen } = teamScreenOf(useWorkbench())
  const projectPath = useActiveProject()?.path ?? ''
  const team = useRosterRows(projectId)
  const member = team.find(row => row.slug === slug)
  if (!member) return null
  const presence = teammatePresence(member, member.present)
  const teammate = { projectId, projectPath, member }
  const runsByItself = slug !== DEFAULT_MEMBER && slug !== HOME_PLAYER
  return (
    <aside className="members-side members-dashboard" aria-label={`${member.name}'s dashboard`}>
      <header>
        <TeammatePortrait slug={slug} presence={presence.kind} />
        <h2 title={runsByItself ? memberDetail(member) : undefined}>
          {member.name}
          <small>{runsByItself ? presence.label : member.role}</small>
        </h2>
        <IconButton
          size="small"
          label="Close dashboard"
          icon={<X />}
          onClick={() => setDashboardOpen(false)}
        />
      </header>
      {runsByItself && <ProposalSection {...teammate} />}
      {runsByItself && <WorkSection {...teammate} />}
      {runsByItself && <FeedbackSection {...teammate} />}
      <MemberSettingsScreen {...teammate} />
      {runsByItself && <DreamSection {...teammate} />}
      {runsByItself && <FilesSection {...teammate} />}
      {slug !== DEFAULT_MEMBER && <ArchiveSection member={member} team={team} />}
    </aside>
  )
}
