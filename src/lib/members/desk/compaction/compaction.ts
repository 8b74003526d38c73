/**
 * Keeps a member's room short without losing anything: the older messages go into the room's kept chat, a brief takes
 * their place, and only then are they cut. Whatever fails on the way leaves the room as it was.
 */
import type { Project, Thread } from '../../../../types'
import type { WindowChatOwnership } from '../../../chat/ownership/windowChatOwnership'
import { resolveProjectDirectoryAsync } from '../../../projects/projectPaths'
import { holdsEveryMessage, keepEarlierDeskMessages, keptDeskChatId } from '../../../threads/keptChats'
import type { ThreadStore } from '../../../threads/threadStore'
import type { WriteBrief } from './brief'
import { applyCompaction, isDueForCompaction, splitForCompaction } from './rules'

export interface CompactionNeeds {
  readProjectsAsync: () => Promise<Project[]>
  threads: Pick<ThreadStore, 'updateThreadFile' | 'readThreadAsync'>
  ownership: Pick<WindowChatOwnership, 'observeMergedChange'>
  writeBrief: WriteBrief
  mirrorMemberThreadBestEffort: (thread: Thread, root: string | null) => Promise<boolean>
  now?: () => number
}

export function createCompaction(needs: CompactionNeeds) {
  const { readProjectsAsync, threads, ownership, writeBrief, now = Date.now } = needs
  /** By room. However often a room asks during a run, it gets one more. */
  const running = new Map<string, { isAskedAgain: boolean }>()

  /** Settles when the run that it began is over, and never fails. Nobody has to wait for it. */
  async function scheduleMemberThreadCompaction(thread: Thread): Promise<void> {
    if (!isDueForCompaction(thread)) return
    const key = `${thread.projectId}:${thread.id}`
    const earlier = running.get(key)
    if (earlier) {
      earlier.isAskedAgain = true
      return
    }
    const run = { isAskedAgain: false }
    running.set(key, run)
    // The next reply or row tries again.
    await compactMemberThreadSnapshot(thread).catch(() => {})
    running.delete(key)
    const latest = run.isAskedAgain && (await threads.readThreadAsync(thread.projectId, thread.id))
    if (latest) await scheduleMemberThreadCompaction(latest)
  }

  async function compactMemberThreadSnapshot(snapshot: Thread): Promise<void> {
    const project = (await readProjectsAsync()).find(({ id }) => id === snapshot.projectId)
    const root = await resolveProjectDirectoryAsync(project?.path)
    const brief = await writeBrief(snapshot, splitForCompaction(snapshot).head, root ?? undefined)
    if (!brief) return
    let before = null as Thread | null
    await threads.updateThreadFile(
      snapshot.projectId,
      snapshot.id,
      stored => {
        before = stored
        const isAsBriefed = JSON.stringify(stored?.messages) === JSON.stringify(snapshot.messages)
        return stored && isAsBriefed && isDueForCompaction(stored) ? cut(stored, brief) : null
      },
      written => {
        ownership.observeMergedChange(before, written)
        return needs.mirrorMemberThreadBestEffort(written, root)
      },
    )
  }

  /** Runs in the room's queue and waits for the kept chat's. Nothing waits the other way round. */
  async function cut(room: Thread, brief: string): Promise<Thread | null> {
    const { head } = splitForCompaction(room)
    const archiveId = room.nuvroContext?.compactedArchiveId?.trim() || keptDeskChatId(room.id, now())
    const archive = await threads.updateThreadFile(room.projectId, archiveId, stored =>
      keepEarlierDeskMessages(stored, room, head, { id: archiveId, nowMs: now() }),
    )
    if (!archive || !holdsEveryMessage(archive, head)) return null
    return applyCompaction(room, brief, new Date(now()).toISOString(), { archiveId })
  }

  return scheduleMemberThreadCompaction
}
