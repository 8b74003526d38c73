/** Teammates who keep working by themselves, and the two watches on them: for ticks that end, and for ticks that don't come. */

import { dirname } from 'node:path'
import { environmentForJobs } from '../../lib/application/settings'
import { ignoreFailure } from '../../lib/base/async/outcomes'
import { createLaunchctl } from '../../lib/base/process/launchAgent'
import { renewLaunchAgents } from '../../lib/base/process/renewLaunchAgents'
import { type AlwaysOn, createAlwaysOn } from '../../lib/memberRuns/alwaysOn/alwaysOn'
import { createBackgroundAgents } from '../../lib/memberRuns/launchAgent/backgroundAgents'
import { createTeammateStallWatch } from '../../lib/memberRuns/watch/stallWatch'
import { createMemberTickWatcher, type MemberTickWatcher } from '../../lib/memberRuns/watch/tickWatcher'
import { createMemberMissionRepair } from '../../lib/tasks/missions/memberMission'
import type { Areas } from '..'

export interface AlwaysOnArea extends AlwaysOn {
  tickWatcher: MemberTickWatcher
}

export function assembleAlwaysOn(areas: Areas): AlwaysOnArea {
  const { application, docs, launch, memberDesks, memberLoops, notifications, projects, qv, security } = areas
  const { home, env, machine } = launch
  const { postMemberNote } = memberDesks

  const alwaysOn = createAlwaysOn({
    runs: application.runs,
    startTick: memberLoops.startTick,
    events: memberLoops,
    updateProjectMemberLoopsState: memberLoops.updateProjectMemberLoopsState,
    watchMemberTickIfNeeded: memberLoops.watchMemberTickIfNeeded,
    memberContinuousChoice: memberDesks.memberContinuousChoice,
    memberRunChat: memberDesks.memberRunChat,
    postMemberNote,
    ensureAlwaysOnMemberMission: createMemberMissionRepair({
      changeMarkdown: docs.store.changeMarkdown,
      postMemberNote,
    }),
    findQv: qv.findQv,
    agents: createBackgroundAgents({
      place: { home, env, machine },
      scripts: application.scripts,
      agentPathEnv: application.agentPathEnv,
    }),
    folderTrust: security.folderTrust,
    logTelemetry: launch.telemetry.logTelemetry,
  })

  const tickWatcher = createMemberTickWatcher({
    onReceipt({ root, slug, receipt }) {
      void ignoreFailure(() => notifications.sources.noteMemberTickReceipt({ slug, receipt }))
      return memberDesks.appendMemberTickReceiptToThread(root, slug, receipt)
    },
  })

  // An agent's copy of the application must not tell the person a second time.
  if (!launch.agentRun)
    createTeammateStallWatch({
      center: notifications.center,
      projectRoots: async () => (await projects.readProjectsAsync()).flatMap(({ path }) => path || []),
    }).start()

  if (machine.platform === 'darwin' && !launch.agentRun)
    void ignoreFailure(() =>
      renewLaunchAgents(
        home,
        {
          scripts: dirname(application.scripts.scriptPath('member-always-on-runner')),
          nodeBin: process.execPath,
          environment: environmentForJobs(application.agentPathEnv()),
        },
        createLaunchctl(machine.program('launchctl')),
      ),
    )

  return { ...alwaysOn, tickWatcher }
}
