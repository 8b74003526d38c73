/**
 * Keeps a member's room short without losing anything: the older messages go into the room's kept chat, a brief takes
 * their place, and only then are they cut. Whatever fails on the way leaves the room as it was.
 */
import type { Project, Thread } from '../../../../types'
import { HOUR_MS } from '../../../base/durations'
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

/** `changed`: the brief was written, and no longer fits. */
type Attempt = 'done' | 'changed' | 'failed'

export function createCompaction(needs: CompactionNeeds) {
  const { readProjectsAsync, threads, ownership, writeBrief, now = Date.now } = needs
  /** By room. However often a room asks during a run, it gets one more. */
  const running = new Map<string, { isAskedAgain: boolean }>()
  /** The last attempt of each room. Every one is paid, so a room where they come to nothing has to wait. */
  const lastAttempts = new Map<string, { outcome: Attempt; restsUntil: number }>()

  /** Settles when the run that it began is over, and never fails. Nobody has to wait for it. */
  async function scheduleMemberThreadCompaction(thread: Thread): Promise<void> {
    const key = `${thread.projectId}:${thread.id}`
    const last = lastAttempts.get(key)
    if ((last && now() < last.restsUntil) || !isDueForCompaction(thread)) return
    const earlier = running.get(key)
    if (earlier) {
      earlier.isAskedAgain = true
      return
    }
    const run = { isAskedAgain: false }
    running.set(key, run)
    const outcome = await compactMemberThreadSnapshot(thread).catch((): Attempt => 'failed')
    running.delete(key)
    const isInVain = outcome === 'failed' || (outcome === 'changed' && last?.outcome === 'changed')
    lastAttempts.set(key, { outcome, restsUntil: isInVain ? now() + HOUR_MS : 0 })
    const latest = run.isAskedAgain && (await threads.readThreadAsync(thread.projectId, thread.id))
    if (latest) await scheduleMemberThreadCompaction(latest)
  }

  async function compactMemberThreadSnapshot(snapshot: Thread): Promise<Attempt> {
    const project = (await readProjectsAsync()).find(({ id }) => id === snapshot.projectId)
    const root = await resolveProjectDirectoryAsync(project?.path)
    const brief = await writeBrief(snapshot, splitForCompaction(snapshot).head, root ?? undefined)
    if (!brief) return 'failed'
    let before = null as Thread | null
    let attempt: Attempt = 'changed'
    await threads.updateThreadFile(
      snapshot.projectId,
      snapshot.id,
      stored => {
        before = stored
        const isAsBriefed = JSON.stringify(stored?.messages) === JSON.stringify(snapshot.messages)
        if (!stored || !isAsBriefed || !isDueForCompaction(stored)) return null
        attempt = 'failed'
        return cut(stored, brief)
      },
      written => {
        attempt = 'done'
        ownership.observeMergedChange(before, written)
        return needs.mirrorMemberThreadBestEffort(written, root)
      },
    )
    return attempt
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
