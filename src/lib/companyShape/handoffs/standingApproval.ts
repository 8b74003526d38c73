/**
 * Whether a person's approval of a lane is still valid: it ends with a later hold or stop, and when the commits change.
 * All readers of approvals use this.
 */
import { type Fields, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import {
  loadJsonReceipt,
  type NewestReceipt,
  receiptFilesNewestFirst,
  receiptPrefix,
} from '../receipts/discovery'
import { buildLaneHumanHoldHandoff, buildLaneHumanStopHandoff } from './laneHandoffs'

/** The later note that ends an approval. `approval` is its note, or at least its version. */
export function voidingNote(notes: Fields[], laneId: string, approval: Fields): Fields | undefined {
  // Without a lane, the words concern the whole approval window.
  const words = [laneId, null].flatMap(scope => [
    buildLaneHumanHoldHandoff(scope).holdNoteText,
    buildLaneHumanStopHandoff(scope).stopNoteText,
  ])
  const [approvalIndex, version] = [notes.indexOf(approval), numberOf(approval.version)]
  const isLater = (note: Fields, index: number) => {
    const other = numberOf(note.version)
    return version !== null && other !== null ? other > version : approvalIndex >= 0 && index > approvalIndex
  }
  return notes.find((note, index) => words.includes(trimmedTextOf(note.content)) && isLater(note, index))
}

export interface LaneCommit {
  number: number
  headSha: string
}

/** From a lane's packet, or from a plan that has copied them. */
export const commitsIn = (pullRequests: unknown): LaneCommit[] =>
  listOf(pullRequests)
    .map(recordOf)
    .flatMap(({ number, headSha }) =>
      Number(number) && textOf(headSha) ? { number: Number(number), headSha: textOf(headSha) } : [],
    )

/** The commits in the lane's packet at that time; null without a packet. */
export async function commitsSeenAt(
  root: string,
  laneId: string,
  time: number,
  listing?: string[],
): Promise<LaneCommit[] | null> {
  const files = await receiptFilesNewestFirst(root, receiptPrefix(`lane-packet-${laneId}`), listing)
  for (const { file } of files) {
    const packet = await loadJsonReceipt(root, file)
    if (packet && Date.parse(textOf(packet.generatedAt)) <= time) return commitsIn(packet.lanePrs)
  }
  return null
}

export const commitsNow = async (newest: NewestReceipt, laneId: string): Promise<LaneCommit[]> =>
  commitsIn((await newest(`lane-packet-${laneId}`))?.lanePrs)

/** The pull requests whose commits have changed, as "#68". */
export const changedSince = (seen: LaneCommit[] | null, now: LaneCommit[]): string[] =>
  (seen ?? []).flatMap(({ number, headSha }) =>
    now.some(pr => pr.number === number && pr.headSha !== headSha) ? `#${number}` : [],
  )

export const voidedBlocker = ({ version, content }: Fields): string =>
  `the approval was voided by the later note${version ? ` v${version}` : ''} "${trimmedTextOf(content)}"`

export const changedBlocker = (changed: string[]): string =>
  `the approval was for other commits of ${changed.join(', ')}; ask again`
