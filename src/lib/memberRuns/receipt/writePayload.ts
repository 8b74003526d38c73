/** Writes a tick down everywhere, each file before those that refer to it. */

import { type Fields, recordOf } from '../../base/json/fields'
import type { Git } from '../../base/process/git'
import { appendJsonLines, readJsonFileAsync, writeJsonAtomic } from '../../projects/ownFiles'
import { inspectMemberLoopGitDrift } from '../drift/gitDrift'
import { memberLoopFilePath } from '../loopFiles'
import { recordRun } from '../measurement/runRecords'
import { postExternalTuskelMemberEvent } from './externalPost'
import { buildTuskelMemberFeedEvent, tuskelFeedPath } from './feedEvent'
import type { OperatePayload } from './payload'
import { appendMemberTickLog } from './tickLog'

/** They tell why one tick ended, and would explain a later one wrongly. */
const FIELDS_OF_ONE_END = ['blocked_reason', 'error', 'budget_hold', 'agent_started']

export interface ReceiptPlace {
  root: string
  env: NodeJS.ProcessEnv
  git: Git
}

/** Answers the completed payload. Fails when the receipt, the latest file or the feed can't be written. */
export async function writeOperatePayload(
  place: ReceiptPlace,
  ended: OperatePayload,
): Promise<OperatePayload> {
  const { root, git } = place
  const git_drift = ended.repo_sync?.drift ?? (await inspectMemberLoopGitDrift(git, root))
  const measured = { ...ended, git_drift, git_drift_line: git_drift.line }
  const event = buildTuskelMemberFeedEvent(root, measured)
  const post = await postExternalTuskelMemberEvent(place, event, measured)
  const payload = {
    ...measured,
    member_log_path: await appendMemberTickLog(root, measured),
    tuskel_event: event,
    tuskel_feed_path: tuskelFeedPath(root),
    external_tuskel_post: post,
  }
  await writeJsonAtomic(payload.receipt_path, payload)
  await updateLatest(root, payload)
  await appendJsonLines(payload.tuskel_feed_path, [event])
  await recordRun(root, payload)
  return payload
}

/** A merge of all the member's ticks: status and reason are the newest one's, `agent` may be an older one's. */
export const readLatest = async (root: string, member: string): Promise<Fields> =>
  recordOf(await readJsonFileAsync(memberLoopFilePath(root, member, 'latest')))

async function updateLatest(root: string, payload: OperatePayload): Promise<void> {
  const latest_path = memberLoopFilePath(root, payload.member, 'latest')
  const carried = await readLatest(root, payload.member)
  for (const name of FIELDS_OF_ONE_END) delete carried[name]
  await writeJsonAtomic(latest_path, { ...carried, ...payload, latest_path })
}
