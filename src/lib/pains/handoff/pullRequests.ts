/** Finds each handoff's pull requests, sends new ones to review, and notices merged and closed ones. */
import { escapeRegExp } from '../../base/text/escapeRegExp'
import { lineStart } from '../../base/text/plainText'
import type { PullRequest } from './codeHost'
import { awaitsFix, type Handoff, isOpen, type PullRequestRecord } from './handoffState'
import { inboxOf } from './inbox'
import { landReviewed } from './landing'
import { type Pass, stampOf, tell } from './pass'
import { attributeCommits, countHumanCommits, countRelays, readTeamRuns, type TeamRun } from './stepIns'
import { REVIEWER } from './teamRoot'
import { MARKER, reviewInboxLine, reviewTag } from './texts'

export async function syncPullRequests(pass: Pass): Promise<void> {
  const listed = await pass.codeHost.listPullRequests(pass.root)
  pass.events.prLookup = listed ? 'ok' : 'unavailable'
  if (!listed) return
  const runs = await readTeamRuns(pass.root)

  for (const handoff of pass.state.handoffs.filter(isOpen)) {
    const own = listed.filter(pr => prMatches(pr, handoff))
    const ownerRuns = runs.filter(({ member }) => member === handoff.owner)
    for (const pr of own) await follow(pass, handoff, pr, ownerRuns)
    await routeSuccessor(pass, handoff)
    for (const pr of own) await landReviewed(pass, handoff, pr)
    await returnIfGivenUp(pass, handoff)
  }
  await countRelays(pass, listed)
}

/** Matches only the whole id: `gate.voice` is not `gate.voice-intents`. */
function prMatches({ body, branch }: PullRequest, { id }: Handoff): boolean {
  const wholeId = `${escapeRegExp(id)}(?![\\w.-])`
  return new RegExp(`${MARKER}\\s*${wholeId}`).test(body) || new RegExp(wholeId).test(branch)
}

async function follow(pass: Pass, handoff: Handoff, pr: PullRequest, ownerRuns: TeamRun[]) {
  const { number, url, state, createdAt, mergedAt, mergeCommit } = pr
  const known = handoff.prs.find(record => record.number === number)
  const record: PullRequestRecord = Object.assign(known ?? {}, {
    number,
    url,
    state,
    title: lineStart(pr.title, 160),
    createdAt,
    mergedAt,
    mergeCommit,
    commitOids: pr.commits.map(({ oid }) => oid),
    ...attributeCommits(pr, ownerRuns, pass.agentCommitEmail),
  })
  if (!known) handoff.prs.push(record)
  if (pr.head) noteHead(record, pr.head, pass.now())

  const isJudged = handoff.judgedPrs.includes(number)
  // A reopened pull request is reviewed like a new one.
  const isOffered = state === 'OPEN' || (!known && state !== 'CLOSED')
  if (isOffered && !isJudged && awaitsFix(handoff)) await routeReview(pass, handoff, record)
  await countHumanCommits(pass, handoff, record)
  if (mergedAt && !isJudged && !handoff.landedAt) await recordLanding(pass, handoff, record)
}

/** Records when a head was last listed, as a commit's own date isn't that of its push. */
function noteHead(record: PullRequestRecord, head: string, at: number): void {
  if (record.lastSeen && record.lastSeen.head !== head) record.passesCountFrom = record.lastSeen.at
  record.lastSeen = { head, at }
}

/** If the pull request under review is closed, another open one is reviewed instead. */
async function routeSuccessor(pass: Pass, handoff: Handoff) {
  const { prs, review, status } = handoff
  const isGivenUp = prs.some(({ number, state }) => number === review?.pr && state === 'CLOSED')
  const next = prs.find(({ state }) => state === 'OPEN')
  if (status === 'in_review' && isGivenUp && next) await routeReview(pass, handoff, next)
}

async function routeReview(pass: Pass, handoff: Handoff, record: PullRequestRecord) {
  const { number: pr, url } = record
  if (handoff.review) record.passesCountFrom = pass.now()
  handoff.status = 'in_review'
  await inboxOf(pass.root, REVIEWER).insert(reviewInboxLine(handoff, record))
  handoff.review = { routedAt: stampOf(pass), pr, reviewer: REVIEWER }
  await pass.history.log(handoff, 'review_routed', { pr, url, reviewer: REVIEWER })
  await pass.tasks.note(handoff, `Fix PR #${pr} opened; review routed to validator with the pain checklist.`)
  tell(pass, 'reviewsRouted', handoff)
}

async function recordLanding({ root, history, tasks }: Pass, handoff: Handoff, record: PullRequestRecord) {
  const { number: pr, mergedAt } = record
  handoff.landedAt = mergedAt
  handoff.status = 'landed'
  handoff.judgedPrs.push(pr)
  if (!(await inboxOf(root, REVIEWER).isDone(reviewTag(handoff, pr)))) {
    const detail = `PR #${pr} merged before the validator checked off its review`
    await history.addStepIn(handoff, { kind: 'review', source: `pr#${pr}:merged-before-review` }, detail)
  }
  await history.log(handoff, 'landed', { pr, mergedAt })
  await tasks.note(
    handoff,
    `Fix PR #${pr} merged. The next daily pain finder run decides proven or reopened.`,
  )
}

async function returnIfGivenUp({ history }: Pass, handoff: Handoff) {
  const pending = handoff.prs.filter(({ number }) => !handoff.judgedPrs.includes(number))
  const areClosed =
    pending.length > 0 && pending.every(({ state, mergedAt }) => state === 'CLOSED' && !mergedAt)
  if (handoff.status !== 'in_review' || !areClosed) return
  handoff.status = 'open'
  await history.log(handoff, 'review_closed', { prs: pending.map(({ number }) => number) })
}
