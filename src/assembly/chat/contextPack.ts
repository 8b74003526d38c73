/** What a project's own files tell an engine before a turn. */
import { contextPackFeature } from '../../features/chat/contextPack'
import { isSwitchedOn } from '../../lib/application/settings'
import { createGit } from '../../lib/base/process/git'
import type { Areas } from '..'

export function assembleContextPack({ application, launch, projects, security }: Areas): void {
  contextPackFeature({
    bridge: security.bridge,
    enabled: isSwitchedOn(launch.env.TARQUEN_CONTEXT_ROUTER),
    safeProjectPathAsync: projects.safeProjectPathAsync,
    runGit: createGit(application.agentPathEnv).runGit,
  })
}
