/**
 * What the main process writes into the chat with a member, whether a window is open or not. Every row is decided in
 * the step of the file's queue that writes it, on what is really stored: two deliveries of one thing can't both land.
 */
import type { ChatEventEnvelope, Message, Project, Thread, ThreadMessageEnvelope } from '../../../types'
import { sha256 } from '../../base/sha256'
import { MODEL_FIELDS, type ModelField } from '../../chat/engineModels'
import type { WindowChatOwnership } from '../../chat/ownership/windowChatOwnership'
import { projectForMemberRoot } from '../../projects/projectForMemberRoot'
import type { ThreadStore } from '../../threads/threadStore'
import { threadSummaryForEvent } from '../../threads/threadSummaryForEvent'
import { appendEngineLimitNote, type EngineHold } from '../brain/engineHolds'
import type { MemberBrains } from '../brain/memberBrains'
import { normalizeMemberEngine } from '../brain/memberEngines'
import { memberDeskThreadId, memberThreadLabel } from '../deskKey'
import { isMemberRunCard } from '../runChat/messageIds'
import type { DeskEdit } from './deskEdit'

export interface DeskThreadNeeds {
  readProjectsAsync: () => Promise<Project[]>
  threads: Pick<ThreadStore, 'updateThreadFile' | 'readThreadAsync'>
  ownership: Pick<WindowChatOwnership, 'observeMergedChange'>
  brains: Pick<MemberBrains, 'savedChoice' | 'resolveMemberBrain'>
  mirrorMemberThreadBestEffort: (thread: Thread, root: string) => Promise<boolean>
  scheduleMemberThreadCompaction: (thread: Thread) => void
  broadcastChatEvent: (event: ChatEventEnvelope, meta: { backend: string }) => unknown
  now?: () => number
}

export interface DeskRow {
  messageId: string
  /** Null when the stored messages make the row needless. */
  buildMessage: (stored: Message[]) => Omit<Message, 'id' | 'role'> | null
  /** Names the sender in the log when a window can't be told. */
  backend: string
}

export type DeskThread = ReturnType<typeof createDeskThread>

/** The id of the row that reports this, the same at every delivery. */
export const deskRowId = (prefix: string, slug: string, reported: string): string =>
  prefix + sha256(`${slug}:${reported}`).slice(0, 20)

export function createDeskThread(needs: DeskThreadNeeds) {
  const { threads, ownership, scheduleMemberThreadCompaction, now = Date.now } = needs
  let lastNoteAt = 0

  /** True when the row was written, false when it wasn't needed. Rejects when the desk can't be read or written. */
  async function appendMemberDeskMessageToThread(root: string, slug: string, row: DeskRow): Promise<boolean> {
    const { messageId, buildMessage, backend } = row
    const saved = await write(
      root,
      slug,
      stored => {
        const built = !stored.some(({ id }) => id === messageId) && buildMessage(stored)
        return built ? [...stored, { id: messageId, role: 'assistant', ...built }] : null
      },
      written => needs.mirrorMemberThreadBestEffort(written, root),
    )
    if (!saved) return false
    scheduleMemberThreadCompaction(saved)
    announce(saved, { message: saved.messages.at(-1)! }, backend)
    return true
  }

  /** Null when the edit changed nothing. Rejects when the desk can't be read or written. */
  async function updateMemberDeskThreadMessages(
    root: string,
    slug: string,
    edit: (stored: Message[]) => DeskEdit | null,
  ): Promise<Thread | null> {
    let done = null as DeskEdit | null
    const saved = await write(root, slug, stored => {
      done = edit(stored)
      return done?.messages ?? null
    })
    if (!saved || !done) return null
    const { upserted, removedIds, moveToEnd } = done
    for (const [index, message] of upserted.entries()) {
      const removal = index === 0 && removedIds.length > 0 && { removeIds: removedIds }
      announce(saved, { message, upsert: true, ...(moveToEnd && { moveToEnd }), ...removal }, 'member-loop')
    }
    if (upserted.some(({ meta }) => meta?.final || meta?.kind === 'member_next_run'))
      scheduleMemberThreadCompaction(saved)
    return saved
  }

  function postMemberNote(
    root: string,
    slug: string,
    text: string,
    kind: string,
    engineLimit: EngineHold | null = null,
  ) {
    // Two notes of one millisecond would share their id.
    lastNoteAt = Math.max(now(), lastNoteAt + 1)
    const note: Message = {
      id: `${kind}_${slug}_${lastNoteAt}`,
      role: 'assistant',
      text,
      createdAt: lastNoteAt,
      pending: false,
      meta: { kind, final: true, memberRun: { owner: 'main', slug, seq: lastNoteAt } },
    }
    return updateMemberDeskThreadMessages(root, slug, stored => {
      if (engineLimit) return appendEngineLimitNote(stored, note, engineLimit)
      return isTold(stored, note) ? null : { messages: [...stored, note], upserted: [note], removedIds: [] }
    })
  }

  async function write(
    root: string,
    slug: string,
    change: (stored: Message[]) => Message[] | null,
    afterWrite?: (written: Thread) => unknown,
  ): Promise<Thread | null> {
    const projectId = (await projectForMemberRoot(await needs.readProjectsAsync(), root))?.id
    if (!projectId) return null
    const id = memberDeskThreadId(projectId, slug)
    const usual = await engineOf(root, slug)
    let stored = null as Thread | null
    return threads.updateThreadFile(
      projectId,
      id,
      async found => {
        // An unreadable file is null here too. The strict read rejects, so that nothing replaces it.
        stored = found ?? (await threads.readThreadAsync(projectId, id, { strict: true }))
        const messages = change(stored?.messages ?? [])
        return (
          messages && {
            ...(stored ?? usual),
            id,
            projectId,
            title: stored?.title || `Working with ${memberThreadLabel(slug)}`,
            createdAt: stored?.createdAt || now(),
            updatedAt: now(),
            backend: stored?.backend || usual.backend,
            archivedAt: stored?.archivedAt ?? null,
            nuvroContext: { ...stored?.nuvroContext, teamMember: slug, deskKey: id },
            messages,
          }
        )
      },
      written => {
        ownership.observeMergedChange(stored, written)
        return afterWrite?.(written)
      },
    )
  }

  /** The engine and model for a new desk: from its first row on, the member's next run takes them. */
  async function engineOf(root: string, slug: string): Promise<Pick<Thread, 'backend' | ModelField>> {
    const saved = await needs.brains.savedChoice(root, slug)
    if (!saved) return { backend: await needs.brains.resolveMemberBrain(null, root, slug) }
    const backend = normalizeMemberEngine(saved.engine.replace(/-acp$/, '')) ?? saved.engine
    const field = MODEL_FIELDS.find(name => name === `${backend}Model`)
    return { backend, ...(field && { [field]: saved.model }) }
  }

  function announce(
    thread: Thread,
    news: Pick<ThreadMessageEnvelope, 'message' | 'upsert' | 'moveToEnd' | 'removeIds'>,
    backend: string,
  ): void {
    const about = { threadId: thread.id, projectId: thread.projectId, thread: threadSummaryForEvent(thread) }
    needs.broadcastChatEvent({ type: 'thread-message', ...about, ...news }, { backend })
  }

  return { appendMemberDeskMessageToThread, updateMemberDeskThreadMessages, postMemberNote }
}

/** A note is repeated only after a run, or another of its kind. The result of a handoff is always news. */
function isTold(stored: Message[], { text, meta }: Message): boolean {
  if (meta?.kind === 'member_handoff_result') return false
  const last = stored.findLast(message => message.meta?.kind === meta?.kind || isMemberRunCard(message))
  return last?.text === text
}
