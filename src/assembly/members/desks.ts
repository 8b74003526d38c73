/** The chat with each teammate as far as the main process has a hand in it, and the engine that the teammate runs on. */

import { type MemberDesks, memberDesksFeature } from '../../features/members/memberDesks'
import { createExecutableSearch } from '../../lib/base/process/findExecutable'
import { createMemberBrains } from '../../lib/members/brain/memberBrains'
import { createBriefWriter } from '../../lib/members/desk/compaction/brief'
import { createMemberCommand } from '../../lib/members/memberCommand'
import type { Areas } from '..'
import { memberDesksSlots } from '../slots'

export function assembleMemberDesks(areas: Areas): MemberDesks {
  const { application, chat, launch, productCli, projects, security, threads } = areas
  const { codex, forOneRun, search } = areas.engines

  const desks = memberDesksFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    isPathWritableAsync: security.fileAccess.isPathWritableAsync,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    readProjectsAsync: projects.readProjectsAsync,
    threads,
    ownership: chat.ownership,
    brains: createMemberBrains({
      dataFolder: launch.dataFolder,
      queueFileOperation: launch.files.queueFileOperation,
      resolveDesktopCodexModel: codex.resolveDesktopCodexModel,
      usualEngine: search.usualEngine,
    }),
    runNuvroMemberCommand: createMemberCommand({
      nuvroCli: productCli.nuvroCli,
      runProcessCapture: application.runProcessCapture,
      safeProjectPathAsync: projects.safeProjectPathAsync,
    }),
    writeBrief: createBriefWriter({
      engines: forOneRun,
      findExecutableOnPathAsync: createExecutableSearch(application.agentPathEnv),
      runProcessCapture: application.runProcessCapture,
      gitEnv: security.folderTrust.gitEnv,
    }),
    broadcastChatEvent: threads.broadcastChatEvent,
    logTelemetry: launch.telemetry.logTelemetry,
    neighbours: memberDesksSlots(areas),
  })
  application.runningWork.enter('memberInboxes', { end: desks.watchChatInboxes() })
  return desks
}
