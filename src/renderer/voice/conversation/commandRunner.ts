/** What becomes of a spoken request: a word about the running task, the team's loop, an action on this computer, or a turn. */
import { spelledAsTyped } from '../../../lib/base/text/spelledAsTyped'
import type { Project } from '../../../types'
import type { Workbench } from '../../frame'
import { runParsedVoiceDesktopAction } from '../actions/desktopAction'
import { startTeamLoopFromVoice } from '../actions/startTeamLoop'
import { asksHowFar, parseTeamLoopStart, parseVoiceTaskCommand, requestOf, saysStop } from './spokenCommands'
import type { VoiceChat, VoiceTasks } from './tasks'

export interface VoiceCommand {
  command: string
  targetProject?: string
  onLateResult(text: string): void
}

export interface CommandRunnerNeeds extends Pick<Workbench, 'bridge' | 'projects'> {
  tasks: VoiceTasks
  /** Shows that the loop is being started, until the function that it returns is called. */
  markLoopStart(): () => void
}

export function createVoiceCommandRunner({ bridge, projects, tasks, markLoopStart }: CommandRunnerNeeds) {
  const isCalled = (project: Project, name = '') =>
    spelledAsTyped(project.name) === spelledAsTyped(name.trim())

  async function startLoop(
    projectPath: string | undefined,
    length: Parameters<typeof startTeamLoopFromVoice>[1],
  ) {
    let line = 'The team loop was not started.'
    async function refresh(): Promise<void> {
      const run = await bridge.getTeamHubLoopDurationStatus(projectPath ?? '')
      if (run.ok && run.running) line = 'The team loop is running.'
    }
    await startTeamLoopFromVoice({ bridge, projectPath, markStarting: markLoopStart, refresh }, length)
    return line
  }

  /** Returns the first line to say. */
  return async (chat: VoiceChat, { command, targetProject, onLateResult }: VoiceCommand): Promise<string> => {
    const request = requestOf(command)
    const asksAfterTask = asksHowFar(request) && tasks.current(chat.threadId)
    const aboutTask = saysStop(request) ? 'cancel' : asksAfterTask ? 'status' : parseVoiceTaskCommand(request)
    if (aboutTask) return tasks[aboutTask](chat)

    const own = projects.find(chat.projectId)
    const isOwn = own && isCalled(own, targetProject)
    const { list } = projects.state.getState()
    const other = isOwn ? undefined : list?.find(project => isCalled(project, targetProject))
    const project = other ?? own
    const loopLength = parseTeamLoopStart(request)
    if (loopLength) return startLoop(project?.path, loopLength)

    const line = await runParsedVoiceDesktopAction(bridge, request, project?.path, project?.id)
    if (line !== undefined) return line

    const aside = other
      ? `This is meant for the project ${other.name} (${other.path ?? 'in the cloud'}).\n\n`
      : ''
    return tasks.run(chat, command, aside + command, onLateResult)
  }
}
