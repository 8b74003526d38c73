/** Keeps the draft of every running turn: a page can go away at any moment, and other windows read along in it. */
import type { Project } from '../../../../types'
import type { QueuedFollowUp } from '../chatState'
import type { ActiveTurnDrafts } from '../drafts/activeTurnDraft'
import { receiptToolEventsFromMessage } from '../drafts/interruptedReceipt'
import type { Threads } from '../threads'
import type { Turn } from './turn'

const EVERY_MS = 250
/** A very long reply takes its time to write, so it is written less often. */
const SHARE_OF_TIME = 0.01

export interface TurnDraftsNeeds {
  drafts: ActiveTurnDrafts
  threads: Pick<Threads, 'currentMessages' | 'firstUnsavedId'>
  findProject: (projectId: string) => Project | undefined
  sessionOf: (threadId: string) => string | null | undefined
  queueOf: (threadId: string) => readonly QueuedFollowUp[]
  now: () => number
}

export type TurnDrafts = ReturnType<typeof createTurnDrafts>

export function createTurnDrafts({ drafts, threads, findProject, sessionOf, queueOf, now }: TurnDraftsNeeds) {
  const timers = new Map<Turn, ReturnType<typeof setTimeout>>()

  function write(turn: Turn): void {
    const { projectId, threadId, requestId, engine, options, startedAt, userText, context } = turn
    const reply = turn.reply.message
    const messages = threads.currentMessages(threadId)
    const first = messages.findIndex(({ id }) => id === threads.firstUnsavedId(threadId))
    const unsaved = first < 0 ? [] : messages.slice(first)
    const project = findProject(projectId)
    drafts.writeActiveTurnDraft({
      projectId,
      threadId,
      requestId,
      // A window that nobody sees shows its replies late.
      messages: unsaved.map(message => (message.id === reply.id ? reply : message)),
      // For the others' answers nobody waits any more.
      queued: queueOf(threadId).filter(({ options }) => options.isFromComposer),
      sessionId: sessionOf(threadId),
      backend: engine.backend,
      codexModel: engine.codexModel,
      claudeModel: engine.backend === 'claude-acp' ? engine.claudeModel : undefined,
      cursorModel: engine.cursorModel,
      nuvroContext: context,
      origin: options.origin,
      projectName: project?.name,
      projectPath: project?.path,
      userText,
      startedAt,
      latestReceipt: reply.receipt,
      toolEvents: reply.receipt?.tool_events ?? receiptToolEventsFromMessage(reply),
      filesChanged: reply.receipt?.files_changed ?? [],
      updatedAt: now(),
    })
  }

  function follow(turn: Turn): void {
    clearTimeout(timers.get(turn))
    const begun = performance.now()
    write(turn)
    const pause = Math.max(EVERY_MS, (performance.now() - begun) / SHARE_OF_TIME)
    timers.set(
      turn,
      setTimeout(() => follow(turn), pause),
    )
  }

  return {
    follow,
    writeAll: () => [...timers.keys()].forEach(write),
    /** The last version stays until the chat is saved. */
    end(turn: Turn): void {
      clearTimeout(timers.get(turn))
      timers.delete(turn)
      write(turn)
    },
    close(): void {
      timers.forEach(clearTimeout)
      timers.clear()
    },
  }
}
