/** A member's desk, put together: its chat, the files beside it, and the engine that it runs on. */

import { createContinuousChoice } from '../../lib/members/brain/continuousChoice'
import { createChatMirror } from '../../lib/members/desk/chatMirror'
import type { WriteBrief } from '../../lib/members/desk/compaction/brief'
import { createCompaction } from '../../lib/members/desk/compaction/compaction'
import { createDeskThread, type DeskThreadNeeds } from '../../lib/members/desk/deskThread'
import { createChatInbox } from '../../lib/members/desk/inbox/chatInbox'
import type { DeskNeighbours } from '../../lib/members/desk/neighbours'
import { createTickRows } from '../../lib/members/desk/tickRows'
import { createMemberRunChatController } from '../../lib/members/runChat/controller'
import { createDeskBackfill } from '../../lib/members/ticks/deskBackfill'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { ThreadStore } from '../../lib/threads/threadStore'
import { type BrainsFeatureNeeds, brainsFeature } from './brains'
import { type DeskFilesNeeds, deskFilesFeature } from './deskFiles'

export interface MemberDesksNeeds
  extends BrainsFeatureNeeds,
    DeskFilesNeeds,
    Pick<DeskThreadNeeds, 'readProjectsAsync' | 'ownership' | 'broadcastChatEvent'> {
  threads: ThreadStore
  writeBrief: WriteBrief
  logTelemetry: LogTelemetry
  neighbours: DeskNeighbours
}

export type MemberDesks = ReturnType<typeof memberDesksFeature>

export function memberDesksFeature(needs: MemberDesksNeeds) {
  const { bridge, isTrustedSender, safeProjectPathAsync, isPathWritableAsync, readProjectsAsync } = needs
  const { threads, ownership, brains, writeBrief, broadcastChatEvent, logTelemetry, neighbours } = needs
  const { runNuvroMemberCommand } = needs
  const { savedChoice, resolveMemberBrain, resolveMemberModel } = brains

  brainsFeature({ bridge, isTrustedSender, safeProjectPathAsync, brains })
  deskFilesFeature({
    bridge,
    isTrustedSender,
    safeProjectPathAsync,
    isPathWritableAsync,
    runNuvroMemberCommand,
    neighbours,
  })

  const { mirrorMemberThreadBestEffort, removeMemberMirror } = createChatMirror({ readProjectsAsync })
  const scheduleMemberThreadCompaction = createCompaction({
    readProjectsAsync,
    threads,
    ownership,
    writeBrief,
    mirrorMemberThreadBestEffort,
  })
  const desk = createDeskThread({
    readProjectsAsync,
    threads,
    ownership,
    brains,
    mirrorMemberThreadBestEffort,
    scheduleMemberThreadCompaction,
    broadcastChatEvent,
  })
  const appendMemberTickReceiptToThread = createTickRows({ desk, neighbours, logTelemetry })
  const memberRunChat = createMemberRunChatController({
    updateThread: desk.updateMemberDeskThreadMessages,
    formatTime: time => new Date(time).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' }),
  })
  return {
    ...desk,
    ...createChatInbox({ readProjectsAsync, desk, logTelemetry }),
    ...createContinuousChoice({ readProjectsAsync, threads, brains, loops: neighbours.loops }),
    memberRunChat,
    appendMemberTickReceiptToThread,
    backfillMemberDeskThread: createDeskBackfill({
      appendMemberTickReceiptToThread,
      watchMemberTickIfNeeded: neighbours.loops.watchMemberTickIfNeeded,
      settleOrphans: memberRunChat.settleOrphans,
    }),
    mirrorMemberThreadBestEffort,
    removeMemberMirror,
    scheduleMemberThreadCompaction,
    savedChoice,
    resolveMemberBrain,
    resolveMemberModel,
  }
}
