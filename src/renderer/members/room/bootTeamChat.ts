import { sleep } from '../../../lib/base/async/sleep'
import type { Workbench } from '../../frame'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import {
  armTeamChatStartupWatchdog,
  markTeamChatStage,
  noteTeamChatStartup,
} from '../teamChatStartupWaterfall'

const SNAPSHOT_WAIT_MS = 1500

let hasBooted = false

/**
 * The cold start of a window that opens on the team chat: one request brings enough to draw it, and the start is measured.
 * Where that request fails or is late, the usual ones, which follow in any case, do its work.
 */
export async function bootTeamChat(workbench: Workbench, projectId: string): Promise<void> {
  const { bridge, chats, navigation, projects } = workbench
  const { place, back } = navigation.state.getState()
  if (hasBooted || place.mainView !== 'teamChat' || back.length > 0) return
  hasBooted = true
  const panel = teamPanelOf(workbench)
  armTeamChatStartupWatchdog(bridge)
  noteTeamChatStartup({ rosterRequested: true })
  panel.watchRosterLoads((note, loaded) => {
    noteTeamChatStartup(note)
    if (note.rosterCount !== undefined && loaded === navigation.state.getState().place.projectId)
      markTeamChatStage('roster-ready')
  })

  const snapshot = await Promise.race([
    bridge.getTeamChatBootSnapshot(projectId).catch(() => undefined),
    sleep(SNAPSHOT_WAIT_MS).then(() => 'late' as const),
  ])
  if (snapshot === 'late' || !snapshot?.ok) {
    noteTeamChatStartup({ snapshotTimedOut: snapshot === 'late' })
    // The sidebar tells of a list that can't be read.
    return void chats.loadThreads(projectId).then(
      () => markTeamChatStage('active-project-threads'),
      () => {},
    )
  }

  const { threads, threadsTruncated, team } = snapshot
  noteTeamChatStartup({
    threadCount: threads.length,
    feedTruncated: threadsTruncated,
    rosterCount: team.length,
  })
  // In a list that was cut, an old desk would be missed and made a second time.
  if (!threadsTruncated)
    chats.state.setState(known => ({ threadsByProject: { [projectId]: threads, ...known.threadsByProject } }))
  markTeamChatStage('active-project-threads')
  if (!panel.state.getState().teamByProject[projectId] && projects.find(projectId))
    panel.setProjectTeam(projectId, team)
  markTeamChatStage('roster-ready')
}
