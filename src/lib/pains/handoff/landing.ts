/**
 * Merges a pull request that the reviewer has passed, at exactly the approved commit. The repository itself requires no
 * checks, so all gates are here. A stopped merge is tried again in the next pass.
 */
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { percentile } from '../../base/statistics'
import { lineStart } from '../../base/text/plainText'
import { numbersOf } from '../detectors/evidence'
import type { PullRequest } from './codeHost'
import type { Handoff } from './handoffState'
import { inboxOf } from './inbox'
import { type Pass, stampOf, tell } from './pass'
import { autolandOn, REVIEWER } from './teamRoot'
import { askInboxLine, rereviewInboxLine, reviewTag } from './texts'

/** Only a person merges changes to money, releases, security and continuous integration. */
const PROTECTED_PATH_RE =
  /(^|\/)(\.github|payment|billing|stripe|security|auth|release|publish|deploy|scripts\/validate-[^/]*$)/i

export async function landReviewed(pass: Pass, handoff: Handoff, pr: PullRequest): Promise<void> {
  if (handoff.status !== 'in_review' || pr.state !== 'OPEN' || handoff.judgedPrs.includes(pr.number)) return
  const reviewed = await reviewedHead(pass, handoff, pr)
  if (reviewed === null) return
  const isCurrent = !pr.head || pr.head === reviewed || (await passesRereview(pass, handoff, pr, reviewed))
  const head = (isCurrent && pr.head) || reviewed
  if (head) handoff.reviewedHeads = { ...handoff.reviewedHeads, [pr.number]: head }
  if (!isCurrent || pr.checks === 'pending') return

  const why = await holdOf(pass.root, pr)
  const ask = pr.isDraft ? 'ready' : pr.hasConflicts && 'update'
  if (why) {
    if (why !== handoff.mergeHold) await pass.history.log(handoff, 'merge_held', { pr: pr.number, why })
    handoff.mergeHold = why
  } else if (ask) {
    const isNew = await inboxOf(pass.root, handoff.owner).insert(askInboxLine(handoff, pr.number, ask))
    if (isNew) await pass.history.log(handoff, `${ask}_asked`, { pr: pr.number })
  } else await merge(pass, handoff, pr)
}

/** Null until the first review has passed. */
async function reviewedHead(pass: Pass, handoff: Handoff, pr: PullRequest): Promise<string | null> {
  const record = recordFor(handoff, pr)
  const stored = handoff.reviewedHeads?.[pr.number]
  const tag = reviewTag(handoff, pr.number)
  // A manual tick has no time, so it can't approve a commit that was first seen after it.
  if (await inboxOf(pass.root, REVIEWER).isDone(tag)) return stored ?? record.headUnderReview ?? 'main'
  if (pr.head) record.headUnderReview = pr.head

  const reviewedAt = await takePassFromTask(pass, handoff, pr, tag)
  if (reviewedAt === null) return null
  await pass.history.log(handoff, 'review_passed', { pr: pr.number, via: 'task', reviewedAt })
  return stored ?? pr.head
}

async function passesRereview(pass: Pass, handoff: Handoff, pr: PullRequest, reviewed: string) {
  const inbox = inboxOf(pass.root, REVIEWER)
  const line = rereviewInboxLine(handoff, pr, reviewed, pr.head)
  if (await inbox.insert(line))
    await pass.history.log(handoff, 'rereview_routed', { pr: pr.number, from: reviewed, to: pr.head })
  return (await inbox.isDone(line.tag)) || (await takePassFromTask(pass, handoff, pr, line.tag)) !== null
}

/**
 * The reviewer works in another checkout and can't tick its line here, so a pass on the task counts instead. Returns
 * its time. As it names no pull request or commit, it covers only what the reviewer can have seen before.
 */
async function takePassFromTask({ root, tasks }: Pass, handoff: Handoff, pr: PullRequest, tag: string) {
  const lastCommitAt = percentile(numbersOf(pr.commits, 'time'), 1)
  if (!handoff.task || lastCommitAt === null || handoff.review?.pr !== pr.number) return null
  const notBefore = Math.max(lastCommitAt, recordFor(handoff, pr).passesCountFrom ?? 0)
  const passedAt = taskReviewPassAt(await tasks.events(handoff), notBefore)
  if (passedAt !== null) await inboxOf(root, REVIEWER).checkOff([tag], `passed on ${handoff.task.ref}`)
  return passedAt
}

const recordFor = ({ prs }: Handoff, pr: PullRequest) => prs.find(({ number }) => number === pr.number)!

function taskReviewPassAt(events: Fields[], notBefore: number): number | null {
  const own = events.filter(({ actor }) => /^validator\b/.test(textOf(actor)))
  const passes = own.filter(({ event_type }) => event_type === 'reviewed')
  const passedAt = percentile(numbersOf(passes, 'created_at'), 1)
  if (passedAt === null || passedAt < notBefore) return null
  const blocks = own.filter(({ payload }) => /^\s*BLOCK\b/i.test(textOf(recordOf(payload).content)))
  return numbersOf(blocks, 'created_at').some(blockedAt => blockedAt >= passedAt) ? null : passedAt
}

async function holdOf(root: string, { paths, head, checks }: PullRequest): Promise<string | null> {
  if (!(await autolandOn(root))) return 'autoland is off'
  const path = paths.find(changed => PROTECTED_PATH_RE.test(changed))
  if (path) return `it touches a protected lane (${path})`
  if (!head) return 'GitHub did not report its head commit'
  return checks === 'failing' ? 'a check on the PR is failing' : null
}

/** The landing is recorded later, once the pull request is listed as merged. */
async function merge(pass: Pass, handoff: Handoff, { number: pr, head: headOid }: PullRequest) {
  const last = handoff.autoMerge
  if (last?.ok && last.pr === pr && last.headOid === headOid) return
  const { ok, ...failure } = await pass.codeHost.mergePullRequest(pass.root, pr, headOid)
  const error = ok ? null : lineStart(failure.stderr || failure.error || 'merge failed', 300)
  handoff.autoMerge = { pr, headOid, at: stampOf(pass), ok, error }
  handoff.mergeHold = null
  await pass.history.log(handoff, ok ? 'auto_merged' : 'auto_merge_failed', { pr, headOid, error })
  if (!ok) return
  tell(pass, 'autoMerged', handoff)
  await pass.tasks.note(
    handoff,
    `The validator passed PR #${pr}; merged it under the autoland policy. The daily pain finder decides proven or reopened.`,
  )
}
