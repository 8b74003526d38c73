/** Everything that the hub shows of one project, kept fresh while it is on the screen. */
import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { buildTeamHubSimRows, type TeamHubRunInput } from '../../lib/teamHub/model'
import { NO_VALIDATION } from '../../lib/teamHub/model/runs/resolveRun'
import type { Project } from '../../types'
import { deskThreadsOf } from '../chat/desks'
import { useChatState } from '../chat/model'
import { useWorkbench } from '../frame'
import { startPolling, useStableCallback } from '../ui'
import { hubModelOf } from './state/hubModel'
import { openHubSelection } from './state/hubSelection'
import { HUB_POLL_MS, type ProjectSignals, pollTeamHubSignals, signalsOf } from './state/signals'
import { activeRosterFailed, teamPanelOf } from './state/teamPanel'

export type Hub = ReturnType<typeof useHub>

const noSignals: ProjectSignals = {}

export function useHub(project: Project) {
  const workbench = useWorkbench()
  const panel = teamPanelOf(workbench)
  const { id, path } = project
  const known = useStore(
    panel.state,
    useShallow(({ teamByProject, taskProjectionByProject, homeHiddenByProject }) => ({
      teamByProject,
      taskProjectionByProject,
      homeHiddenByProject,
    })),
  )
  const signals = useStore(signalsOf(workbench), all => all[id] ?? noSignals)
  const chatRuns = useChatRuns(id)
  const model = hubModelOf(known, project, chatRuns)
  const rows = useMemo(() => {
    const looping = new Set(model.actors.filter(actor => actor.loopStatus?.running).map(actor => actor.id))
    const work = new Map(model.rooms.map(({ actorId, pulse }) => [actorId, pulse.currentWorkLine]))
    return buildTeamHubSimRows(model).map(row => ({
      ...row,
      now: (saysNothing(row.now) && work.get(row.actorId)) || row.now,
      isLoopRunning: looping.has(row.actorId),
    }))
  }, [model])

  useEffect(() => {
    if (!path) return
    // Members also work while nothing is pushed to this window: from a launch agent, or another window.
    const refresh = () =>
      Promise.all([panel.reloadProjectTeam(id), panel.reloadTaskProjection(id), panel.refreshLoopControl()])
    void refresh().then(panel.refreshLaunchAgentStatus)
    return startPolling(refresh, HUB_POLL_MS)
  }, [panel, id, path])

  // The members come first: some signals read every member's files too, and would hold them up.
  const isRosterSettled = useStore(
    panel.state,
    state => id in state.teamByProject || activeRosterFailed(state, id),
  )
  useEffect(() => {
    if (!path || !isRosterSettled) return
    return pollTeamHubSignals(workbench.bridge, path, news =>
      signalsOf(workbench).setState(all => ({ [id]: { ...all[id], ...news } })),
    )
  }, [workbench, id, path, isRosterSettled])

  const openRuns = useStableCallback((ids: readonly string[]) =>
    openHubSelection(ids, {
      model,
      navigation: workbench.navigation,
      chats: workbench.chats,
      desks: deskThreadsOf(workbench),
    }),
  )
  return { project, team: known.teamByProject[id], model, rows, signals, openRuns }
}

/** The title tells more than these lines. */
const saysNothing = (line: string) => line === NO_VALIDATION || /^Last event: \w+\.?$/.test(line)

/** Chats that are answering, and messages that wait for that to end. A task's chat is in the model as its task. */
function useChatRuns(projectId: string): TeamHubRunInput[] {
  const { state } = useWorkbench().chats
  const running = useChatState(chats => chats.runningThreads)
  const queued = useChatState(chats => chats.queuedByThread)
  return useMemo(() => {
    const { threadsByProject, runStarts } = state.getState()
    return (threadsByProject[projectId] ?? []).flatMap(({ id, title, backend, nuvroContext }) => {
      // Messages queued without a running reply are for the person to send, and no work.
      if (id.startsWith('task_') || !running.has(id)) return []
      const chat = { threadId: id, title, projectId, backend, context: nuvroContext ?? undefined }
      const runs: TeamHubRunInput[] = [
        { ...chat, id: `running:${id}`, state: 'running', startedAt: runStarts[id] },
      ]
      if (queued[id]?.length) runs.push({ ...chat, id: `queued:${id}`, state: 'queued' })
      return runs
    })
  }, [state, running, queued, projectId])
}
