/** A tick as one line of the project's member feed, from which the roster and the day's scoreboard are read. */
import { join } from 'node:path'
import { isoFileStamp } from '../../base/text/timeTexts'
import { memberLoopFilePath } from '../loopFiles'
import { compact } from '../shortText'
import { type OperatePayload, type OperateStatus, relativeRepoPath } from './payload'

const SOURCE = 'member-operate'

const KINDS: Partial<Record<OperateStatus, string>> = {
  planned: 'claim',
  live_proof: 'result',
  operated: 'result',
  needs_user: 'ask',
  failed: 'failed',
  timed_out: 'failed',
  blocked: 'blocked',
}

export type MemberFeedEvent = ReturnType<typeof buildTuskelMemberFeedEvent>

export const tuskelFeedPath = (root: string): string => join(root, '.nuvro/state/tuskel-feed.jsonl')

export const tuskelKindForOperateStatus = (status: OperateStatus, ok: boolean): string =>
  KINDS[status] ?? (ok ? 'result' : 'status')

export function buildTuskelMemberFeedEvent(root: string, payload: OperatePayload) {
  const { member, status, ok, agent, receipt_path, finished_at, proof_target } = payload
  const kind = tuskelKindForOperateStatus(status, ok)
  const title = payload.active_goal?.title || payload.next_step || proof_target || `${member} member loop`
  const summary = compact(payload.reflection?.summary || payload.reason || status, 320)
  const [latest, feed] = [memberLoopFilePath(root, member, 'latest'), tuskelFeedPath(root)]
  return {
    schema: 'nuvro.tuskel.member_feed_event.v1',
    id: `member-${member}-${isoFileStamp(new Date(finished_at))}`,
    created_at: finished_at,
    channel: 'team',
    source: SOURCE,
    actor: member,
    member,
    kind,
    status,
    ok,
    live_proof: payload.live_proof ?? false,
    title: compact(title, 180),
    content: compact(`${member} ${status.replaceAll('_', ' ')}: ${summary}`, 500),
    receipt_path,
    receipt_relpath: relativeRepoPath(root, receipt_path),
    latest_loop_path: latest,
    latest_loop_relpath: relativeRepoPath(root, latest),
    feed_path: feed,
    feed_relpath: relativeRepoPath(root, feed),
    proof: compact(payload.self_improvement_proof || proof_target, 700),
    agent: agent
      ? {
          engine: agent.engine,
          model: agent.model,
          sandbox: agent.sandbox,
          ok: agent.ok,
          status: agent.status,
          timed_out: agent.timed_out,
          proof_only_env: agent.proof_only_env,
        }
      : null,
    metadata: { tuskel: { kind, status, task_key: `member:${member}`, receipt_path, source: SOURCE } },
  }
}
