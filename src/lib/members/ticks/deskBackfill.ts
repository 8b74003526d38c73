/** Catches a desk up, when it is opened, on what its member finished while nobody looked. */
import type { Fields } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { latestMemberTickMtime } from '../../memberRuns/memberRuns'
import { readProjectJson } from '../../projects/projectJson'
import { candidateReceiptsFromSource } from '../desk/tickReceipts'
import { memberDeskThreadId } from '../deskKey'
import { listLocalMemberSlugsForProject } from '../roster/localTeam'
import type { MemberRunChat } from '../runChat/controller'
import { listMemberRunFiles } from '../runFiles'
import { memberDeskBackfillSelection } from './backfillRules'

const SUMMARIES_READ = 2

export interface DeskBackfillNeeds {
  /** Decides whether the receipt is still news. True when it wrote a row. */
  appendMemberTickReceiptToThread(
    root: string,
    slug: string,
    receipt: Fields,
    how: { backfill: true },
  ): Promise<boolean>
  watchMemberTickIfNeeded(root: string, slug: string, initialMtimeMs: number): void
  settleOrphans: MemberRunChat['settleOrphans']
  now?: () => number
}

export function createDeskBackfill(needs: DeskBackfillNeeds) {
  const { appendMemberTickReceiptToThread, watchMemberTickIfNeeded, settleOrphans, now = Date.now } = needs

  /** True when the chat has changed. One that is no member's desk is left alone. */
  return async function backfillMemberDeskThread(
    root: string,
    projectId: string,
    threadId: string,
  ): Promise<boolean> {
    const deskPrefix = memberDeskThreadId(projectId, '')
    if (!threadId.startsWith(deskPrefix)) return false
    const team = await listLocalMemberSlugsForProject(root)
    // Two folders can share a desk's id: the one that the id spells goes first.
    const slug =
      team.find(known => deskPrefix + known === threadId) ??
      team.find(known => memberDeskThreadId(projectId, known) === threadId)
    if (!slug) return false

    // After a quit or a crash, nobody has ended the card of a run.
    const hasSettled = (await settleOrphans({ root, slug })) > 0
    // The watch tells of runs that end from now on.
    watchMemberTickIfNeeded(root, slug, await latestMemberTickMtime(root, slug))
    const summaries = (await listMemberRunFiles(root, slug, 'loop')).slice(-SUMMARIES_READ).reverse()
    const files = [memberLoopFilePath(root, slug, 'latest'), ...summaries]
    const sources = await Promise.all(files.map(file => readProjectJson(root, file)))
    const [newest] = memberDeskBackfillSelection(sources.flatMap(candidateReceiptsFromSource), { now: now() })
    const receipt = newest?.kind === 'path' ? await readProjectJson(root, newest.path) : newest?.source
    const hasNews =
      isRecord(receipt) && (await appendMemberTickReceiptToThread(root, slug, receipt, { backfill: true }))
    return hasNews || hasSettled
  }
}
