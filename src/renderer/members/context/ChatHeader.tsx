import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { memberThreadLabel } from '../../../lib/members/deskKey'
import { buildTeamHubModel } from '../../../lib/teamHub/model'
import { useChatState } from '../../chat/model'
import { useActiveProject, useWorkbench } from '../../frame'
import { memberActorId } from '../../teamHub/state/actorId'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import type { OwnedChat } from '../room/forOwnedChats'
import { settleLostRuns } from '../runs/finishStream'
import { isDashboardOpen, teamScreenOf } from '../teamScreen'
import './context.css'
import { useDesk } from './useDesk'
import { FeatureWorkspaceHeader, MemberWorkspaceHeader, type WorkspaceFacts } from './WorkspaceHeaders'

export function ChatHeader(chat: OwnedChat) {
  const { desk, threads, feature } = useDesk(chat)
  const facts = {
    projectName: useActiveProject()?.name,
    threadCount: threads.length,
    lastUpdated: threads[0]?.updatedAt,
    logs: desk.logs,
  }
  return chat.teamMember ? (
    <MemberHeader {...facts} projectId={chat.projectId} threadId={chat.threadId} slug={chat.teamMember} />
  ) : (
    <FeatureWorkspaceHeader {...facts} feature={feature} />
  )
}

function MemberHeader({
  projectId,
  threadId,
  slug,
  ...facts
}: WorkspaceFacts & { projectId: string; threadId: string; slug: string }) {
  const workbench = useWorkbench()
  const project = useActiveProject()
  const screen = teamScreenOf(workbench)
  const panel = teamPanelOf(workbench)
  const member = useStore(panel.state, () => panel.findMember(projectId, slug))
  const taskProjection = useStore(panel.state, state => state.taskProjectionByProject[projectId])
  const performance = useMemo(() => {
    if (!member || !project) return undefined
    const { rooms } = buildTeamHubModel({
      projects: [project],
      teamByProject: { [project.id]: [member] },
      taskProjection,
    })
    return rooms.find(({ actorId }) => actorId === memberActorId(project.id, member.slug))?.performance
  }, [member, project, taskProjection])
  const settingsOpen = useStore(screen.state, isDashboardOpen)
  const [performanceOpen, setPerformanceOpen] = useState(false)
  const isLoaded = useChatState(state => threadId in state.messagesByThread)
  useEffect(() => {
    // It is tried again when the chat is shown next.
    if (isLoaded) settleLostRuns(workbench, { projectId, threadId, slug }).catch(() => {})
  }, [workbench, projectId, threadId, slug, isLoaded])
  return (
    <MemberWorkspaceHeader
      {...facts}
      member={member ?? { slug, name: memberThreadLabel(slug) }}
      performance={performance}
      performanceOpen={performanceOpen}
      onTogglePerformance={() => setPerformanceOpen(!performanceOpen)}
      settingsOpen={settingsOpen}
      onOpenSettings={() => screen.setDashboardOpen(!settingsOpen)}
    />
  )
}
