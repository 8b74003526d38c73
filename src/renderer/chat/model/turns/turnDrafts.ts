/** Keeps the draft of every running turn: a page can go away at any moment, and other windows read along in it. */
import { draftKeyOf } from '../../../../lib/threads/drafts/draftKey'
import type { Message, Project } from '../../../../types'
import type { KeepDraft } from '../drafts/draftKeeping'
import { receiptToolEventsFromMessage } from '../drafts/interruptedReceipt'
import type { Threads } from '../threads'
import type { Turn } from './turn'

const EVERY_MS = 250
/** A very long reply takes its time to hand over, so that is done less often. */
const SHARE_OF_TIME = 0.01
/** The least of the latest times counts: any of them can be long because the computer was busy just then. */
const SAMPLES = 4

export interface TurnDraftsNeeds {
  keepDraft: KeepDraft
  threads: Pick<Threads, 'unsavedPart'>
  findProject: (projectId: string) => Project | undefined
  sessionOf: (threadId: string) => string | null | undefined
  now: () => number
}

interface Followed {
  timer: ReturnType<typeof setTimeout>
  /** As it was handed over last. */
  reply: Message
  /** What the latest hand-overs took. */
  times: number[]
}

export type TurnDrafts = ReturnType<typeof createTurnDrafts>

export function createTurnDrafts({ keepDraft, threads, findProject, sessionOf, now }: TurnDraftsNeeds) {
  const followed = new Map<Turn, Followed>()
  /** Chats with a turn that runs, or has ended and isn't saved yet. */
  const open = new Set<string>()

  function handOver(turn: Turn): void {
    const { projectId, threadId, requestId, engine, options, startedAt, userText, context } = turn
    const reply = turn.reply.message
    const { messages, savedBefore } = threads.unsavedPart(threadId)
    const project = findProject(projectId)
    keepDraft({
      key: draftKeyOf(projectId, threadId),
      turn: {
        projectId,
        threadId,
        isSaved: savedBefore > 0 || messages.length === 0,
        requestId,
        // A window that nobody sees shows its replies late.
        messages: messages.map(message => (message.id === reply.id ? reply : message)),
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
      },
    })
  }

  /** An engine can be silent for long: without news nothing is handed over. */
  function follow(turn: Turn, hasNews = true): void {
    const { timer, reply, times = [] } = followed.get(turn) ?? {}
    clearTimeout(timer)
    const begun = performance.now()
    if (hasNews || reply !== turn.reply.message) {
      handOver(turn)
      times.push(performance.now() - begun)
      times.splice(0, times.length - SAMPLES)
    }
    const pause = Math.max(EVERY_MS, Math.min(...times) / SHARE_OF_TIME)
    followed.set(turn, { reply: turn.reply.message, times, timer: setTimeout(follow, pause, turn, false) })
  }

  return {
    has: (threadId: string): boolean => open.has(threadId),
    follow(turn: Turn): void {
      open.add(turn.threadId)
      follow(turn)
    },
    handOverAll: () => [...followed.keys()].forEach(handOver),
    /** The last version stays until the chat is saved. */
    end(turn: Turn): void {
      clearTimeout(followed.get(turn)?.timer)
      followed.delete(turn)
      handOver(turn)
    },
    saved(projectId: string, threadId: string): void {
      open.delete(threadId)
      keepDraft({ key: draftKeyOf(projectId, threadId), turn: null })
    },
    close(): void {
      for (const { timer } of followed.values()) clearTimeout(timer)
      followed.clear()
    },
  }
}
