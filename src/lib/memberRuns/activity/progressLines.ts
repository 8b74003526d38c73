import type { MemberOperateProgress } from '../../../types'
import { MEMBER_OPERATE_PROGRESS_PREFIX } from '../memberRuns'
import type { MemberActivity } from './memberActivity'

/** Tells one step of a tick: in its activity file when it keeps one, and to whoever started it. */
export function emitMemberOperateProgress(
  progress: MemberOperateProgress,
  activity?: MemberActivity | null,
  stream: { write(line: string): unknown } = process.stderr,
): void {
  activity?.progress(progress)
  stream.write(`${MEMBER_OPERATE_PROGRESS_PREFIX}${JSON.stringify(progress)}\n`)
}
