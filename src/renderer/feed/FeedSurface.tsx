import { GalleryVerticalEnd } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { toMemberSlug } from '../../lib/feed/view/conversation'
import type { FeedSource } from '../../types'
import { useActiveProject, usePlace, useWorkbench } from '../frame'
import { sidebarTreeOf } from '../frame/sidebar/sidebarTree'
import { AddProjectButton } from '../projects/AddProjectButton'
import { memberActorId } from '../teamHub/state/actorId'
import { memberRunsOf } from '../teamHub/state/memberRuns'
import { teamPanelOf } from '../teamHub/state/teamPanel'
import { EmptyState } from '../ui'
import { createFeedClient, feedSourceOf, keyOfSource } from './client/feedClient'
import { FeedView } from './FeedView'
import { feedRelayOf } from './feedRelay'
import { joinRelay } from './model/relay'
import { createFeedSession } from './model/session'
import { SessionContext } from './sessionContext'
import './feed.css'

/** Members that write no cards. */
const NOT_IN_THE_FEED = ['home-player', 'nuvro']

/** The active project's feed. Each project gets a fresh one. */
export function FeedSurface() {
  const project = useActiveProject()
  const source = feedSourceOf(project)
  if (project && source)
    return (
      <FeedScreen key={keyOfSource(source)} source={source} projectId={project.id} title={project.name} />
    )
  return (
    <div className="feed-view" role="status">
      <EmptyState icon={<GalleryVerticalEnd />} title="Open a project" action={<AddProjectButton />} />
    </div>
  )
}

function FeedScreen({ source, projectId, title }: { source: FeedSource; projectId: string; title: string }) {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const panel = teamPanelOf(workbench)
  const [session] = useState(() =>
    createFeedSession({
      client: createFeedClient(source, bridge),
      // If it fails, the card still has the link.
      onOpenLink: url => void bridge.openExternal(url).catch(() => {}),
      onTeamStarted: () => sidebarTreeOf(workbench).read(projectId),
    }),
  )
  useEffect(() => session.start(), [session])
  useEffect(() => joinRelay(session, feedRelayOf(workbench), projectId), [session, workbench, projectId])

  const memberSlug = usePlace(place => place.memberSlug)
  const members = useStore(panel.state, ({ teamByProject }) => teamByProject[projectId])
  const operating = useStore(memberRunsOf(workbench).state, runs => runs.operating)
  const inRoom = members?.find(({ slug }) => slug === memberSlug && !NOT_IN_THE_FEED.includes(slug))
  const workingMembers = useMemo(
    () =>
      new Set(
        members
          ?.filter(({ slug, alwaysOn }) => alwaysOn.running || operating.has(memberActorId(projectId, slug)))
          .map(({ slug }) => toMemberSlug(slug)),
      ),
    [members, operating, projectId],
  )
  return (
    <SessionContext value={session}>
      <FeedView
        title={title}
        focusMember={inRoom && { slug: inRoom.slug, name: inRoom.name || inRoom.slug }}
        workingMembers={workingMembers}
      />
    </SessionContext>
  )
}
