/** Starting and stopping what the hub lists as runs: tasks, missions and chats. Each tells how it went in the hub's notice. */
import { createStore } from 'zustand/vanilla'
import { messageOf } from '../../../lib/base/errors'
import { without } from '../../../lib/base/records'
import { pluralize } from '../../../lib/base/text/pluralize'
import { taskThreadId } from '../../../lib/tasks/taskDisplay'
import { passOutcome, withWayOut } from '../../../lib/teamHub/loop/passOutcome'
import type { TeamHubRun } from '../../../lib/teamHub/model'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { MissionRunOptions, Result } from '../../../types'
import { stopChatsOf } from '../../chat/stopChats'
import { perWindow } from '../../frame/workbench/perWindow'
import { confirmAutonomy } from '../../security/confirmAutonomy'
import { taskIdOf } from './hubModel'
import { teamPanelOf } from './teamPanel'

/** A chat, its running turn, or the messages queued behind it. */
export const CHAT_RUN = /^(thread|running|queued):(.+)/
const MISSION_RUN = 'mission:'
const WOKE = 'Woke '

export const runActionsOf = perWindow(workbench => {
  const { bridge, chats, projects } = workbench
  const panel = teamPanelOf(workbench)
  /** The missions that this window runs: the process's run id, by the hub's run id. */
  const activeMissions = createStore<Record<string, string>>(() => ({}))

  bridge.onMissionEvent(({ type, missionId, runId }) => {
    if (type === 'started') activeMissions.setState({ [MISSION_RUN + missionId]: runId })
    if (type !== 'exit') return
    activeMissions.setState(known => without(known, MISSION_RUN + missionId), true)
    // "Woke …" is outdated now. The end comes as a notification.
    if (panel.state.getState().commandNotice?.startsWith(WOKE)) panel.setCommandNotice(null)
    void panel.reloadTaskProjection()
  })

  async function act<Answer extends Result>(
    projectId: string,
    failure: string,
    request: (projectPath: string) => Promise<Answer>,
    noticeOf: (answer: Answer) => string,
  ): Promise<void> {
    const line = await request(projects.find(projectId)?.path ?? '').then(
      answer => (answer.ok ? noticeOf(answer) : answer.error || failure),
      error => messageOf(error, failure),
    )
    panel.setCommandNotice(line)
    await panel.reloadTaskProjection(projectId)
  }

  return {
    activeMissions,

    async stopRun({ id, projectId, title }: TeamHubRun): Promise<void> {
      const [, kind, threadId] = CHAT_RUN.exec(id) ?? []
      if (threadId) return kind === 'queued' ? chats.cancelQueued(threadId) : chats.stopThread(threadId)
      const taskId = taskIdOf([id])
      const runId = activeMissions.getState()[id]
      if (taskId) stopChatsOf(workbench)([taskThreadId(projectId, taskId)])
      const stop = async (projectPath: string): Promise<Result> => {
        if (taskId)
          return bridge.stopTask({ projectPath, taskId, note: 'Stopped from Team.', actor: 'human' })
        return runId
          ? bridge.stopMission(runId)
          : { ok: false, error: 'This run was not started in this window.' }
      }
      await act(projectId, 'Could not stop the run.', stop, () => `Stopped ${title}.`)
    },

    runMission: ({ id, projectId, title }: TeamHubRun, options: MissionRunOptions) =>
      act(
        projectId,
        'Could not wake the mission.',
        async path => {
          const confirmAutonomyPolicy = await confirmAutonomy(bridge, 'mission-run')
          const missionId = id.slice(MISSION_RUN.length)
          const answer = await bridge.runMission(path, missionId, { ...options, confirmAutonomyPolicy })
          // The mission may run for another window, or from before a reload. It can be stopped from here, too.
          if (answer.code === 'already_running' && answer.runId)
            activeMissions.setState({ [id]: answer.runId })
          return answer
        },
        () => `${WOKE}${title}.`,
      ),

    runLoopTick: (projectId: string) =>
      act(
        projectId,
        'Could not run the loop.',
        async projectPath => {
          const confirmAutonomyPolicy = await confirmAutonomy(bridge, 'team-hub-loop-execute')
          panel.setCommandNotice('Running one tick of the loop…')
          return bridge.runTeamHubLoopOnce({ projectPath, execute: true, confirmAutonomyPolicy })
        },
        answer => {
          const outcome = passOutcome(answer)
          const notices = {
            worked: `The loop started ${pluralize(answer.executedCount ?? 0, 'piece')} of work.`,
            idle: 'The loop found nothing to do.',
            busy: 'The loop is at work already.',
            paused: 'The loop is paused.',
            failed: 'The loop could not do its work.',
          }
          return joinParts([notices[outcome.kind], withWayOut(outcome)], ' ')
        },
      ),
  }
})
