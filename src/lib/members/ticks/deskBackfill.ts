/** Catches a desk up, when it is opened, on what its member finished while nobody looked. */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Fields } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { readProjectJson } from '../../projects/projectJson'
import { candidateReceiptsFromSource } from '../desk/tickReceipts'
import { memberDeskThreadId } from '../deskKey'
import { listLocalMemberSlugsForProject } from '../roster/localTeam'
import { memberDeskBackfillSelection } from './backfillRules'

const RUNS_FOLDER = 'nuvro/runs'
const SUMMARIES_READ = 2

export interface DeskBackfillNeeds {
  /** Decides whether the receipt is still news. True when it wrote a row. */
  appendMemberTickReceiptToThread(
    root: string,
    slug: string,
    receipt: Fields,
    how: { backfill: true },
  ): Promise<boolean>
  now?: () => number
}

export function createDeskBackfill({ appendMemberTickReceiptToThread, now = Date.now }: DeskBackfillNeeds) {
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

    const files = [
      memberLoopFilePath(root, slug, 'latest'),
      ...(await memberLoopRunSummaryPaths(root, slug, team)),
    ]
    const sources = await Promise.all(files.map(file => readProjectJson(root, file)))
    const [newest] = memberDeskBackfillSelection(sources.flatMap(candidateReceiptsFromSource), { now: now() })
    const receipt = newest?.kind === 'path' ? await readProjectJson(root, newest.path) : newest?.source
    return isRecord(receipt) && appendMemberTickReceiptToThread(root, slug, receipt, { backfill: true })
  }
}

/** The newest summaries of the member's loops. Those of "ada-two" begin like those of "ada". */
async function memberLoopRunSummaryPaths(root: string, slug: string, team: string[]): Promise<string[]> {
  const isOf = (name: string, member: string) => name.startsWith(`member-loop-${member}-`)
  const namesakes = team.filter(other => other.startsWith(`${slug}-`))
  const names = await readdir(join(root, RUNS_FOLDER)).catch((): string[] => [])
  return names
    .filter(name => name.endsWith('.json') && isOf(name, slug) && !namesakes.some(other => isOf(name, other)))
    .sort()
    .reverse()
    .slice(0, SUMMARIES_READ)
    .map(name => join(RUNS_FOLDER, name))
}
