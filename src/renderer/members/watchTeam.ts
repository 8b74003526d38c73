/** Keeps what a window knows of its team up to date: by the events of runs, and by asking while the team is on the screen. */
import type { Workbench } from '../frame'
import { memberActorId } from '../teamHub/state/actorId'
import { memberRunsOf } from '../teamHub/state/memberRuns'
import { teamPanelOf } from '../teamHub/state/teamPanel'
import { startPolling } from '../ui'
import { readTeam, reloadRoster } from './readTeam'
import { bootTeamChat } from './room/bootTeamChat'
import { createActivityFollower } from './runs/followActivity'
import { createRunEvents } from './runs/runEvents'
import { recentWorkOf } from './work/recentWork'

const ROSTER_POLL_MS = 60_000
const ACTIVITY_POLL_MS = 4000

/** For the life of the page. */
export function watchTeam(workbench: Workbench): void {
  const { bridge, chats, navigation, projects } = workbench
  const panel = teamPanelOf(workbench)
  const runs = memberRunsOf(workbench)
  const events = createRunEvents({
    projectIdOf: path =>
      projects.state.getState().list?.find(project => project.path && trimmed(project.path) === trimmed(path))
        ?.id,
    runs,
    panel,
  })
  bridge.onMemberLoopEvent(events.handleMemberLoopEvent)
  bridge.onMemberOperateEvent(events.handleMemberOperateEvent)
  recentWorkOf(workbench)

  /** The project whose team is on the screen, if any is. */
  function shownTeam(): string {
    const { mainView, projectId, threadId } = navigation.state.getState().place
    const isMembersChat = mainView === 'chat' && chats.state.getState().contextByThread[threadId]?.teamMember
    return mainView === 'teamChat' || isMembersChat ? projectId : ''
  }

  let shown = ''
  async function readOnceShown(): Promise<void> {
    const projectId = shownTeam()
    if (projectId === shown) return
    shown = projectId
    if (!projectId) return
    await bootTeamChat(workbench, projectId)
    await readTeam(workbench, projectId)
  }
  void readOnceShown()
  navigation.state.subscribe(readOnceShown)
  chats.state.subscribe(readOnceShown)
  startPolling(() => shown && reloadRoster(workbench, shown), ROSTER_POLL_MS)

  const activity = createActivityFollower(bridge.readFile, events.handleMemberOperateEvent)
  startPolling(() => {
    // The hub reads its roster itself, and its rows show the steps too.
    const { mainView, projectId } = navigation.state.getState().place
    const path = (shown || mainView === 'teamHub') && projects.find(projectId)?.path
    if (!path) return
    for (const { slug, alwaysOn, loopStatus } of panel.state.getState().teamByProject[projectId] ?? []) {
      const mayRun = alwaysOn.agentInstalled || alwaysOn.running || loopStatus?.running
      const isPushed = runs.state.getState().operating.has(memberActorId(projectId, slug))
      if (activity.isFollowing(path, slug) || (mayRun && !isPushed)) void activity.look(path, slug)
    }
  }, ACTIVITY_POLL_MS)
}

const trimmed = (path: string): string => path.replace(/\/+$/, '')
