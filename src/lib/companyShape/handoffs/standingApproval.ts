/**
 * Whether a person's approval of a lane still stands: a later hold or stop voids it, and so do other commits than those
 * that the person saw. Everything that reads an approval asks here.
 */
import { type Fields, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import {
  loadJsonReceipt,
  type NewestReceipt,
  receiptFilesNewestFirst,
  receiptPrefix,
} from '../receipts/discovery'
import { buildLaneHumanHoldHandoff, buildLaneHumanStopHandoff } from './laneHandoffs'

/** The later note that voids an approval. `approval` is its note, or at least its version. */
export function voidingNote(notes: Fields[], laneId: string, approval: Fields): Fields | undefined {
  // Without a lane, the words speak of the whole approval window.
  const words = [laneId, null].flatMap(scope => [
    buildLaneHumanHoldHandoff(scope).holdNoteText,
    buildLaneHumanStopHandoff(scope).stopNoteText,
  ])
  const [place, version] = [notes.indexOf(approval), numberOf(approval.version)]
  const isLater = (note: Fields, index: number) => {
    const other = numberOf(note.version)
    return version !== null && other !== null ? other > version : place >= 0 && index > place
  }
  return notes.find((note, index) => words.includes(trimmedTextOf(note.content)) && isLater(note, index))
}

export interface LaneCommit {
  number: number
  headSha: string
}

/** Of a lane's packet, or of a plan that has kept them. */
export const commitsIn = (pullRequests: unknown): LaneCommit[] =>
  listOf(pullRequests)
    .map(recordOf)
    .flatMap(({ number, headSha }) =>
      Number(number) && textOf(headSha) ? { number: Number(number), headSha: textOf(headSha) } : [],
    )

/** What the lane's packet showed at that time; null when there was none. */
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

/** The pull requests that have got other commits, as "#68". */
export const changedSince = (seen: LaneCommit[] | null, now: LaneCommit[]): string[] =>
  (seen ?? []).flatMap(({ number, headSha }) =>
    now.some(pr => pr.number === number && pr.headSha !== headSha) ? `#${number}` : [],
  )

export const voidedBlocker = ({ version, content }: Fields): string =>
  `the approval was voided by the later note${version ? ` v${version}` : ''} "${trimmedTextOf(content)}"`

export const changedBlocker = (changed: string[]): string =>
  `the approval was for other commits of ${changed.join(', ')}; ask again`
