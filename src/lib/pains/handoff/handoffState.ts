/** All handoffs ever filed, in `handoffs.json`. */
import { copyFile } from 'node:fs/promises'
import { readJsonStrict, writeJsonAtomic } from '../../base/files/strictJson'
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import type { Guard } from '../finder/pain'
import type { Judgement } from './judgement'

const SCHEMA = 'tarquen.pain_handoffs.v1'
export const STEP_IN_KINDS = ['relay', 'review', 'fix'] as const

export interface HandoffState {
  schema: typeof SCHEMA
  /** Earlier pull requests never count as relayed by a person. */
  startedAt: string
  handoffs: Handoff[]
  unlinkedStepIns: StepIn[]
  seenRelayPrs: number[]
}

export interface Handoff {
  id: string
  painId: string
  owner: string
  title: string
  filedAt: string
  filedDate: string
  /** `reopened` means open again; only `proven` is final. */
  status: 'open' | 'in_review' | 'landed' | 'reopened' | 'proven'
  teamRoot: string
  baseline: Baseline
  task: TaskLink | null
  prs: PullRequestRecord[]
  /** The numbers of the pull requests that have counted as landed. */
  judgedPrs: number[]
  landedAt: string | null
  checks: ({ date: string } & Pick<
    Judgement,
    'outcome' | 'score' | 'sameWindowScore' | 'reasons' | 'notes'
  >)[]
  stepIns: StepIn[]
  reopenCount: number
  events: { event: string; at: string }[]
  /** The pain's own owner, if they couldn't run when it was filed. */
  routedFrom?: string
  movedFrom?: { owner: string; at: string; why: string }[]
  review?: { routedAt: string; pr: number; reviewer: string }
  /** The commits approved by the reviewer, by pull request number. */
  reviewedHeads?: Record<number, string>
  autoMerge?: { pr: number; headOid: string; at: string; ok: boolean; error: string | null }
  mergeHold?: string | null
  provenAt?: string
}

/** The pain's values when it was filed. */
export interface Baseline {
  score: number
  rank: number
  events: number | null
  guard: Guard
  evidence: Fields
  firstCheck: string
  source: string
  generatedAt: string
  windowDays: number
  /** The ids of all pains in that period, to detect a pain that only changes its id. */
  painIds: string[]
}

export interface TaskLink {
  id: string
  /** The task's id as people see it. */
  ref: string
}

export interface PullRequestRecord {
  number: number
  url: string | null
  state: string | null
  title: string
  createdAt: string | null
  mergedAt: string | null
  mergeCommit: string | null
  commitOids: string[]
  humanCommits: string[]
  runCommits: { oid: string; engine: string | null; runEndedAt: string }[]
  /** All commits that ever counted as a person's. */
  flaggedCommits?: string[]
  /** The latest head seen while the review was open. */
  headUnderReview?: string
  /** The latest listed head, and its time. */
  lastSeen?: { head: string; at: number }
  /** An earlier pass on the task was for another head or pull request. */
  passesCountFrom?: number
}

/** A case in which a person had to act. */
export interface StepIn {
  key: string
  kind: (typeof STEP_IN_KINDS)[number]
  source: string
  detail: string
  at: string
}

export const isOpen = ({ status }: Handoff): boolean => status !== 'proven'

/** The owner must still deliver a fix, and none is under review. */
export const awaitsFix = ({ status }: Handoff): boolean => status === 'open' || status === 'reopened'

/** An invalid file reads as a new state, and is set aside before it is replaced. */
export async function openHandoffState(file: string, now: number) {
  const read = await readJsonStrict(file)
  if (!read.ok && !read.corrupt) throw new Error(read.error)
  const stored = recordOf(read.ok && read.json)
  const isSound =
    stored.schema === SCHEMA && Array.isArray(stored.handoffs) && stored.handoffs.every(isHandoff)
  const known = isSound ? stored : {}
  const state: HandoffState = {
    schema: SCHEMA,
    startedAt: textOf(known.startedAt) || new Date(now).toISOString(),
    handoffs: listOf<Handoff>(known.handoffs),
    unlinkedStepIns: listOf<StepIn>(known.unlinkedStepIns),
    seenRelayPrs: listOf<number>(known.seenRelayPrs),
  }

  async function save() {
    if (!isSound && !read.missing) await copyFile(file, `${file}.unreadable-${now}`)
    await writeJsonAtomic(file, state)
  }
  return { state, save }
}

function isHandoff(value: unknown): boolean {
  const { id, painId, baseline, prs, judgedPrs, checks, stepIns, events } = recordOf(value)
  const { guard, evidence } = recordOf(baseline)
  return (
    [id, painId].every(textOf) &&
    [guard, evidence].every(isRecord) &&
    [prs, judgedPrs, checks, stepIns, events].every(Array.isArray)
  )
}
