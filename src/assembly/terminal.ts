import { terminalFeature } from '../features/terminal/terminal'
import type { Areas } from '.'

export function assembleTerminal({ application, launch, projects, security }: Areas): void {
  const { closeAll, running } = terminalFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    safeTaskProjectPathAsync: projects.safeTaskProjectPathAsync,
    agentPathEnv: application.agentPathEnv,
    home: launch.home,
  })
  application.runningWork.enter('terminals', { end: closeAll })
  // Terminals belong to windows, not to projects. But a window without any project shows none.
  application.runningWork.listWith(async project => {
    const isOneOfSeveral = project && (await projects.listProjects()).some(({ id }) => id !== project.id)
    return isOneOfSeveral ? [] : running()
  })
}
