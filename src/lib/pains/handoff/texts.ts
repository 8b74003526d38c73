/** Texts for owners and the reviewer. Their numbers are always from the day of filing. */

import { lineStart } from '../../base/text/plainText'
import type { Baseline, Handoff, PullRequestRecord } from './handoffState'
import type { InboxLine } from './inbox'

/** In a pull request's body, this precedes the id of the handoff that it fixes. */
export const MARKER = 'Pain-Handoff:'
const LONGEST_LINE = 2400

type PullRequestName = Pick<PullRequestRecord, 'number' | 'url'>

export const shortOid = (oid: string): string => oid.slice(0, 9)

export function taskTexts(handoff: Handoff) {
  const { title, painId, baseline } = handoff
  const { rank, score, windowDays, firstCheck } = baseline
  return {
    title: `Fix what hurts most today: ${title}`,
    whatChanges: lineStart(
      `${title}. First check: ${firstCheck} Evidence for ${painId}: ${evidenceLine(baseline)}.`,
      900,
    ),
    whyItMatters: `Rank ${rank} on the daily pain finder with score ${score} (impact times frequency over ${windowDays} days). Guard: ${guardRule(baseline)}.`,
    doneLooksLike: acceptanceBar(handoff),
    verify: verifyCommand(handoff),
  }
}

export function ownerInboxLine(handoff: Handoff, reopenReasons?: string[]): InboxLine {
  const { id, title, baseline, task, reopenCount } = handoff
  return lineOf(reopenReasons ? `[pain-handoff ${id} reopened ${reopenCount}]` : `[pain-handoff ${id}]`, [
    reopenReasons && `Reopened: ${reopenReasons.join('; ')}.`,
    `Pain finder rank ${baseline.rank}, score ${baseline.score}: ${title}.`,
    `Evidence: ${evidenceLine(baseline)}.`,
    `Guard "${baseline.guard.name}" at filing ${guardValue(baseline)}; rule: ${guardRule(baseline)}.`,
    `First check: ${baseline.firstCheck}`,
    `Done when: ${acceptanceBar(handoff)}`,
    task && `Task ${task.ref}.`,
    `Verify: ${verifyCommand(handoff)}`,
  ])
}

/** Tags in the first line and every reopened one, but in no line of a handoff whose id only begins the same. */
export const ownerTags = ({ id }: Handoff): string[] => [
  `[pain-handoff ${id}]`,
  `[pain-handoff ${id} reopened `,
]

export function reviewInboxLine(handoff: Handoff, { number, url }: PullRequestName): InboxLine {
  const { painId, owner, baseline, task } = handoff
  const checklist = reviewChecklist(handoff).map((item, index) => `(${index + 1}) ${item}`)
  return lineOf(reviewTag(handoff, number), [
    `Review PR #${number} ${url ?? ''} for pain ${painId} (owner ${owner}, score ${baseline.score} at filing).`,
    `Checklist: ${checklist.join(' ')}`,
    task &&
      `Pass: nuvro task review ${task.ref} --reward 0 --as validator-review --proof "<what you ran>". Block: nuvro task note ${task.ref} "BLOCK: <reason>".`,
    "Judge the code, the guard and what could hide; do not wait for the score to fall, because proof after the merge is the daily pain finder's job. A fix that only changes future rows passes on an unchanged same-window score.",
    'Recording the pass on the task is enough: the loop checks this line off and lands the PR. A merge before the pass counts as a human review step-in.',
  ])
}

export const reviewTag = ({ id }: Handoff, number: number): string => `[pain-review ${id} #${number}]`

export const rereviewInboxLine = (handoff: Handoff, pr: PullRequestName, reviewed: string, head: string) =>
  lineOf(`[pain-rereview ${handoff.id} #${pr.number} ${shortOid(head)}]`, [
    `PR #${pr.number} ${pr.url ?? ''} got new commits after your review of pain ${handoff.painId}.`,
    `Review what changed since ${shortOid(reviewed)} with the same checklist, then check this line off; it lands only after that.`,
  ])

export function askInboxLine({ id, task }: Handoff, number: number, ask: 'ready' | 'update'): InboxLine {
  const wish =
    ask === 'ready'
      ? `Mark it ready (gh pr ready ${number}) and it lands itself`
      : 'It conflicts with main; merge main into the branch and push, and it lands itself'
  return lineOf(`[pain-${ask} ${id} #${number}]`, [
    `The validator passed PR #${number}. ${wish}, or note on ${task?.ref ?? 'the task'} what is left.`,
  ])
}

const lineOf = (tag: string, segments: (string | null | undefined)[]): InboxLine => ({
  tag,
  line: lineStart(['- [ ]', tag, ...segments].join(' '), LONGEST_LINE),
})

const reviewChecklist = ({ painId, baseline }: Handoff) => [
  `Did the score fall because of the fix, or because rows were excluded, reclassified or renamed? Run ${sameWindowCommand(baseline)} on main and on the PR branch and compare events and evidence for ${painId}, not only the score.`,
  `Does the guard hold? "${baseline.guard.name}" was ${guardValue(baseline)} at filing; rule: ${guardRule(baseline)}.`,
  'Can a real failure now hide? Example from 2026-10-18: idle-gap rows were left out of the stall count, which could have hidden real freezes. Name every row the change stops counting and why it is not a real failure.',
]

const acceptanceBar = ({ id, painId, baseline }: Handoff) =>
  [
    `A PR to main whose body has the line "${MARKER} ${id}" and shows the pain finder score for ${painId} before and after the fix on the same window (${sameWindowCommand(baseline)}), with the guard held: ${guardRule(baseline)}.`,
    'Nobody needs to rule on these: a fix that only changes rows written from now on may leave the same-window score unchanged, so say that in the PR and the daily pain finder proves it on the live window within 7 days of the merge.',
    'If the measurement itself is wrong (duplicate or misattributed rows), fixing the detector in src/lib/pains/detectors is in scope; name every row it stops counting and why it is not a real failure.',
  ].join(' ')

/** The landing tools repeat a task's check only in this form: the runtime, one script, one plain argument. */
const verifyCommand = ({ id }: Handoff) => `node scripts/verify-pain-handoff.js ${id}`

const sameWindowCommand = ({ generatedAt }: Baseline) =>
  `node scripts/pain-finder.js --no-write --json --now ${generatedAt}`

const guardRule = ({ guard }: Baseline) => guard.rule || 'guard counts must not drop'

const guardValue = ({ guard }: Baseline) => JSON.stringify(guard.value ?? {})

function evidenceLine({ evidence }: Baseline): string {
  const written = (value: unknown) =>
    Array.isArray(value) ? value.join('; ') : typeof value === 'object' ? JSON.stringify(value) : value
  const entries = Object.entries(evidence).map(([key, value]) => `${key} ${written(value)}`)
  return lineStart(entries.join(', '), 360)
}
