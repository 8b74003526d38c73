/** Over a chat: who or what it belongs to, and what happened there last. */
import type { ReactNode } from 'react'
import type { TeamHubMemberPerformanceRating } from '../../../lib/teamHub/model'
import type { NuvroLogEntry, ProjectFeatureSummary, ProjectTeamMember } from '../../../types'
import { HOME_PLAYER } from '../../chat/desks/deskThreads'
import { Button } from '../../ui'
import { HomePlayerAvatar } from '../homePlayer/HomePlayerAvatar'
import { deskActivitySummary, pursuitCountLine, shortAge } from './contextTexts'
import { MemberPerformancePanel, MemberScoreMarker } from './MemberPerformance'

export interface WorkspaceFacts {
  projectName?: string
  threadCount: number
  lastUpdated?: number
  logs: readonly NuvroLogEntry[]
}

export interface MemberWorkspaceHeaderProps extends WorkspaceFacts {
  member: Pick<ProjectTeamMember, 'slug' | 'name'> & Partial<ProjectTeamMember>
  performance?: TeamHubMemberPerformanceRating
  performanceOpen: boolean
  onTogglePerformance: () => void
  settingsOpen: boolean
  onOpenSettings: () => void
}

export function MemberWorkspaceHeader(props: MemberWorkspaceHeaderProps) {
  const { member, performance, performanceOpen, settingsOpen } = props
  return (
    <>
      <Header
        facts={props}
        badge={
          member.slug === HOME_PLAYER ? (
            <HomePlayerAvatar size="card" />
          ) : (
            <MemberScoreMarker
              member={member}
              rating={performance}
              open={performanceOpen}
              onToggle={props.onTogglePerformance}
            />
          )
        }
        title={member.name}
        chip={member.role}
        lead="Working in"
      >
        <Button
          size="small"
          look={settingsOpen ? 'plain' : 'quiet'}
          aria-label={`Settings of ${member.name}`}
          aria-pressed={settingsOpen}
          title="Manage teammate"
          data-member-settings-open={member.slug}
          onClick={props.onOpenSettings}
        >
          Settings
        </Button>
      </Header>
      {performanceOpen && performance && (
        <MemberPerformancePanel rating={performance} loopStatus={member.loopStatus} />
      )}
    </>
  )
}

export const FeatureWorkspaceHeader = ({
  feature,
  ...facts
}: WorkspaceFacts & { feature: Omit<ProjectFeatureSummary, 'slug'> }) => (
  <Header
    facts={facts}
    badge={<span className="members-marker">#</span>}
    title={feature.title}
    chip={feature.status}
    lead="Feature in"
  />
)

interface HeaderProps {
  facts: WorkspaceFacts
  badge: ReactNode
  title: string
  chip?: string
  lead: string
  children?: ReactNode
}

function Header({
  facts: { projectName, threadCount, lastUpdated, logs },
  badge,
  title,
  chip,
  lead,
  children,
}: HeaderProps) {
  const { label, detail } = deskActivitySummary(logs, lastUpdated)
  const line = [
    `${lead} ${pursuitCountLine(threadCount, projectName)}`,
    lastUpdated && `updated ${shortAge(lastUpdated)}`,
    detail,
  ]
    .filter(Boolean)
    .join(' · ')
  return (
    <header className="members-header">
      {badge}
      <div>
        <div>
          <h1>{title}</h1>
          {chip && <span className="members-chip">{chip}</span>}
        </div>
        <p title={line}>{line}</p>
      </div>
      <div className="members-header-summary">
        <strong>{label}</strong>
        <p title={detail}>{detail}</p>
      </div>
      {children}
    </header>
  )
}
