/** A member at work, put together: its loop, single ticks, the keep-working switch, and work handed to it by another. */
import type { Runs } from '../../lib/application/requests/runs'
import { ignoreFailure } from '../../lib/base/async/outcomes'
import type { QueueFileOperation } from '../../lib/base/files/fileQueue'
import type { createBackgroundResults } from '../../lib/cloudEngine/jobs/backgroundResult'
import { createTeamHandoff } from '../../lib/members/handoff/teamHandoff'
import type { EngineChoosers } from '../../lib/members/loops/engineArguments'
import {
  createKeepWorkingSwitch,
  type KeepWorkingSwitchNeeds,
} from '../../lib/members/loops/keepWorkingSwitch'
import { createLoopProcess } from '../../lib/members/loops/loopProcess'
import { createLoopsState } from '../../lib/members/loops/loopsState'
import type { LoopsNeighbours } from '../../lib/members/loops/neighbours'
import { createRunEvents } from '../../lib/members/loops/runEvents'
import { createLoopStatus } from '../../lib/members/loops/status/loopStatus'
import { createTickWatches } from '../../lib/members/loops/tickWatches'
import { createMemberCommand, type MemberCommandNeeds } from '../../lib/members/memberCommand'
import { createOperateRuns } from '../../lib/members/operate/operateRuns'
import { createStartTick, type StartTickNeeds } from '../../lib/members/operate/startTick'
import { createStartWork, type StartWorkNeeds } from '../../lib/members/startWork'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { Project } from '../../types'
import { loopsFeature, type StartGuardNeeds } from './loops'
import type { MemberDesks } from './memberDesks'
import { operateFeature } from './operate'

export interface MemberLoopsNeeds extends StartGuardNeeds, MemberCommandNeeds {
  isLocked: (root: string, slug: string) => boolean
  readProjectsAsync: () => Promise<Project[]>
  runs: Pick<Runs, 'memberRuns'>
  queueFileOperation: QueueFileOperation
  scripts: StartTickNeeds['scripts']
  folderTrust: StartWorkNeeds['folderTrust'] & Pick<KeepWorkingSwitchNeeds, 'trustForTeam'>
  whoIsIn: KeepWorkingSwitchNeeds['whoIsIn']
  findQv: () => Promise<string>
  desks: Pick<
    MemberDesks,
    keyof EngineChoosers | 'memberContinuousChoice' | 'memberRunChat' | 'postMemberNote'
  >
  /** A message of the application's own in an ordinary chat. */
  postInChat: ReturnType<typeof createBackgroundResults>
  logTelemetry: LogTelemetry
  neighbours: LoopsNeighbours
}

export type MemberLoops = ReturnType<typeof memberLoopsFeature>

export function memberLoopsFeature(needs: MemberLoopsNeeds) {
  const { bridge, isTrustedSender, hasAutonomyPolicyConfirmation, safeProjectPathAsync, isLocked } = needs
  const { queueFileOperation, nuvroCli, runProcessCapture, desks } = needs
  const { folderTrust, logTelemetry, neighbours } = needs
  const { memberRuns } = needs.runs

  const startWork = createStartWork({ isLocked, folderTrust })
  const state = createLoopsState({ queueFileOperation })
  const events = createRunEvents({ push: bridge.push, logTelemetry })
  const startTick = createStartTick({ startWork, scripts: needs.scripts, events, chat: desks.memberRunChat })
  const watches = createTickWatches({ tickWatcher: neighbours.tickWatcher })
  const loops = createLoopProcess({
    memberRuns,
    startWork,
    nuvroCli,
    runProcessCapture,
    brains: desks,
    events,
    chat: desks.memberRunChat,
    watchMemberTickIfNeeded: watches.watchMemberTickIfNeeded,
  })
  const { stopMemberLoopProcess } = loops
  const projectMemberLoopStatus = createLoopStatus({
    isInFlight: (root, slug) => Boolean(loops.lastingRun(root, slug)?.child),
  })
  const keepWorkingSwitch = createKeepWorkingSwitch({
    updateMemberRow: state.updateMemberRow,
    stopMemberLoopProcess,
    memberContinuousChoice: desks.memberContinuousChoice,
    memberRunChat: desks.memberRunChat,
    trustForTeam: folderTrust.trustForTeam,
    whoIsIn: needs.whoIsIn,
    alwaysOn: neighbours.alwaysOn,
  })
  const operates = createOperateRuns({
    memberRuns,
    startTick,
    brains: desks,
    events,
    logTelemetry,
  })
  const teamHandoff = createTeamHandoff({
    listProjects: needs.readProjectsAsync,
    chooseEngine: desks.memberContinuousChoice,
    startTick,
    findQv: needs.findQv,
    memberRuns,
    isLocked,
    postResult: ({ root, from, isAtDesk, threadId }, text) =>
      isAtDesk
        ? desks.postMemberNote(root, from, text, 'member_handoff_result')
        : needs.postInChat({ workDir: root, threadId, text, requestId: '' }),
  })

  const guards = { bridge, isTrustedSender, safeProjectPathAsync, hasAutonomyPolicyConfirmation }
  loopsFeature({
    ...guards,
    isLocked,
    loops,
    keepWorkingSwitch,
    projectMemberLoopStatus,
  })
  operateFeature({
    ...guards,
    operates,
    runNuvroMemberCommand: createMemberCommand({ nuvroCli, runProcessCapture, safeProjectPathAsync }),
  })

  return {
    ...state,
    ...events,
    ...watches,
    startWork,
    startTick,
    stopMemberLoopProcess,
    projectMemberLoopStatus,
    teamHandoff,

    async ensureMemberTickWatchesForProject(root: string): Promise<void> {
      void ignoreFailure(() => teamHandoff.tellOfLostHandoffs(root))
      await watches.ensureMemberTickWatchesForProject(root)
    },

    /** Of any kind. */
    hasMemberRun: (root: string, slug: string): boolean => memberRuns.find(root, slug) !== undefined,
  }
}
