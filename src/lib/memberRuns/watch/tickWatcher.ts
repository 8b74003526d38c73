/**
 * Notices that a member's tick has finished, wherever it ran: each one ends by rewriting the member's latest file. A
 * poll costs one look at that file's time for each member. It only reads and reports.
 */
import { resolve } from 'node:path'
import { createSingleFlights } from '../../base/async/singleFlight'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { type Fields, firstText, hasText, listOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { memberTickWatchKey } from '../../members/identity'
import { readProjectJson } from '../../projects/projectJson'
import { memberLoopFilePath } from '../loopFiles'
import { latestMemberTickMtime } from '../memberRuns'
import { isOperateReceipt } from '../receipt/tickReceipt'

const MEMBER_TICK_POLL_INTERVAL_MS = 20_000

export interface TickWatcherNeeds {
  /** When it fails, the same tick is offered again at the next poll. */
  onReceipt(tick: { root: string; slug: string; receipt: Fields }): Promise<unknown>
}

interface Watch {
  root: string
  slug: string
  seenMtimeMs: number
}

export type MemberTickWatcher = ReturnType<typeof createMemberTickWatcher>

export function createMemberTickWatcher({ onReceipt }: TickWatcherNeeds) {
  const watches = new Map<string, Watch>()
  const oneAtATime = createSingleFlights<void>()

  /** Ticks after the given time are news. A watch lasts as long as the process. */
  function watch({ root, slug, initialMtimeMs }: { root: string; slug: string; initialMtimeMs: number }) {
    if (watches.size === 0) setInterval(pollNow, MEMBER_TICK_POLL_INTERVAL_MS).unref()
    watches.set(memberTickWatchKey(root, slug), { root, slug, seenMtimeMs: initialMtimeMs })
  }

  async function poll(member: Watch): Promise<void> {
    const { root, slug } = member
    const mtimeMs = await latestMemberTickMtime(root, slug)
    if (mtimeMs <= member.seenMtimeMs) return
    const latest = await readProjectJson(root, memberLoopFilePath(root, slug, 'latest'))
    // It may have been caught half written.
    if (!isRecord(latest)) return
    await onReceipt({ root, slug, receipt: await receiptBehind(root, latest) })
    member.seenMtimeMs = mtimeMs
  }

  async function pollNow(): Promise<void> {
    await Promise.allSettled([...watches].map(([key, member]) => oneAtATime(key, () => poll(member))))
  }

  return { watch, pollNow }
}

/** The command-line tool's loop only points to its receipt. Where that can't be had, its summary stands in. */
async function receiptBehind(root: string, latest: Fields): Promise<Fields> {
  const path = isOperateReceipt(latest) ? null : receiptPathFromLatest(root, latest)
  const receipt = path && (await readProjectJson(root, path))
  return isRecord(receipt) ? { ...receipt, receipt_path: receipt.receipt_path || path } : latest
}

function receiptPathFromLatest(root: string, latest: Fields): string | null {
  const named =
    listOf(latest.tick_receipts).findLast(hasText) ?? firstText(latest, ['receipt_path', 'receiptPath'])
  const path = resolve(root, named)
  return named && pathIsUnder(path, root) ? path : null
}
