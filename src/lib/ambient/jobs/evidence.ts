/** Reads what is known of a job outside this application. Unreadable files are no evidence. */
import { readFile, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import { parseJsonLines } from '../../base/files/jsonLinesFile'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { type Fields, finiteNumber, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { sum } from '../../base/statistics'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { readProjectJson } from '../../projects/projectJson'
import type { RunNuvroTaskCommand } from '../../tasks/taskCommand'
import type { SavedJob } from '../service/day/dayState'
import { taskIdsOf, taskMatchesJob } from './taskIds'
import { approvalOf, type JobReceipt, proofOf } from './truth'

const MAX_RECEIPTS = 5
const LARGEST_RECEIPT = 2 * 1024 * 1024

export interface EvidenceNeeds {
  runNuvroTaskCommand: RunNuvroTaskCommand
  /** The ledger of credits. */
  ledgerFile: string
}

export async function ambientJobReceipt(
  needs: EvidenceNeeds,
  root: string,
  job: SavedJob,
): Promise<JobReceipt> {
  const { taskId, owner } = job
  const shown = recordOf(
    taskId && (await needs.runNuvroTaskCommand(root, ['show', taskId, '--json']).catch(() => {})),
  )
  const isRead = shown.ok !== false && shown.id
  const actualCredits = ambientJobLedgerCredits(await readTextOrEmpty(needs.ledgerFile), job)
  return {
    task: isRead ? { ...shown, ambientProofVerified: await ambientProofReceipt(root, shown, job) } : null,
    receipt: owner ? await readProjectJson(root, memberLoopFilePath(root, owner, 'latest')) : null,
    ...(actualCredits > 0 && { actualCredits }),
  }
}

/**
 * A proof only describes a check. A receipt or the person must confirm that it passed, for this task and after the
 * handoff.
 */
export async function ambientProofReceipt(root: string, task: Fields, job: SavedJob): Promise<boolean> {
  if (!taskMatchesJob(task, job)) return false
  const { accepted_at, accepted_by } = recordOf(task.metadata)
  if (approvalOf(task) === 'accepted' && accepted_at && accepted_by) return true

  const paths = new Set(proofOf(task).match(/\bnuvro\/runs\/[\w./@+-]+\.json\b/g))
  for (const path of [...paths].slice(0, MAX_RECEIPTS)) {
    const { schema, task_id, at, result } = recordOf(await readReceipt(root, path).catch(() => {}))
    const { passed, exit, signal } = recordOf(result)
    const isOurs = schema === 'nuvro.task_receipt.v1' && taskIdsOf(task).includes(String(task_id))
    if (isOurs && Date.parse(textOf(at)) >= handoffTime(job) && passed === true && exit === 0 && !signal)
      return true
  }
  return false
}

/** The ledger holds every turn ever, and is read often for each job, so only the job's own lines are parsed. */
function ambientJobLedgerCredits(ledger: string, job: SavedJob): number {
  const lines = ledger.split('\n').filter(line => job.taskId && line.includes(job.taskId))
  return sum(
    parseJsonLines(lines.join('\n')).map(({ ts, credits, meta }) => {
      const { taskId, task_id } = recordOf(meta)
      const isOurs = String(taskId ?? task_id) === job.taskId && Number(ts) >= handoffTime(job)
      return isOurs ? Math.max(0, finiteNumber(credits) ?? 0) : 0
    }),
  )
}

/** NaN for a job that was never handed on: no time is later. */
const handoffTime = ({ claimedAt, delegatedAt }: SavedJob) => Date.parse(claimedAt || delegatedAt || '')

/** The path comes from a member, so it must lie in the project, also after following links. */
async function readReceipt(root: string, path: string): Promise<unknown> {
  if (path.split('/').includes('..')) return undefined
  const file = await realpath(join(root, path))
  const stats = await stat(file)
  const isSound = pathIsUnder(file, await realpath(root)) && stats.isFile() && stats.size <= LARGEST_RECEIPT
  return isSound ? jsonOf(await readFile(file, 'utf8')) : undefined
}
