/** What a team member's run says on its output and leaves in its project. */

import { stat } from 'node:fs/promises'
import type { MemberOperateProgress } from '../../types'
import { type Refusal, refuse } from '../base/answers'
import { isRecord, jsonOf } from '../base/json/json'
import { parseTrailingJsonObject } from '../base/json/trailingJson'
import { readProjectJson } from '../projects/projectJson'
import { memberLoopFilePath } from './loopFiles'
import { isOperateReceipt } from './receipt/tickReceipt'

/** Opens each line with which a run tells how far it has come. */
export const MEMBER_OPERATE_PROGRESS_PREFIX = 'NUVRO_MEMBER_OPERATE_PROGRESS\t'

/** Also true of a progress line that can't be read: such a line is no complaint either. */
export const isMemberOperateProgress = (line: string): boolean =>
  line.startsWith(MEMBER_OPERATE_PROGRESS_PREFIX)

export function memberOperateProgressFromLine(line: string): MemberOperateProgress | null {
  const text = line.trim()
  if (!isMemberOperateProgress(text)) return null
  const progress = jsonOf(text.slice(MEMBER_OPERATE_PROGRESS_PREFIX.length))
  return typeof progress === 'object' ? (progress as MemberOperateProgress | null) : null
}

/** When the member's latest file was written; 0 when there is none. */
export const latestMemberTickMtime = (projectRoot: string, slug: string): Promise<number> =>
  stat(memberLoopFilePath(projectRoot, slug, 'latest')).then(
    found => found.mtimeMs,
    () => 0,
  )

/**
 * The record of the run that just ended: the one it printed, else the member's latest file. That file counts only when
 * it has changed since `tickBefore`: an older record never speaks for this run.
 */
export async function runReceipt(
  projectRoot: string,
  slug: string,
  output: string,
  tickBefore: number,
): Promise<Record<string, unknown> | null> {
  const printed = parseTrailingJsonObject(output)
  if (isOperateReceipt(printed)) return printed
  if ((await latestMemberTickMtime(projectRoot, slug)) <= tickBefore) return null
  const latest = await readProjectJson(projectRoot, memberLoopFilePath(projectRoot, slug, 'latest'))
  return isRecord(latest) ? latest : null
}

/** The id of an experiment, as it may stand on a command line. */
export function safeMemberExperimentId(value: unknown): { ok: true; id: string } | Refusal {
  const id = String(value ?? '').trim()
  if (!id) return refuse('experiment id required')
  return /^exp[a-z\d-]+$/i.test(id) ? { ok: true, id } : refuse('invalid experiment id')
}
