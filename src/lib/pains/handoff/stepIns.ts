/** Detects when a person did a member's work: wrote commits, passed on a pain by hand, or changed a landed fix. */

import { DAY_MS } from '../../base/durations'
import { listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { unique } from '../../base/lists'
import { lineStart } from '../../base/text/plainText'
import { runsPath } from '../../memberRuns/measurement/measurementFiles'
import { readJsonLinesFile } from '../../projects/ownFiles'
import type { PullRequest } from './codeHost'
import type { Handoff, PullRequestRecord } from './handoffState'
import type { Pass } from './pass'
import { MARKER, shortOid } from './texts'

const REVISION_WATCH_DAYS = 4
const RUN_SLACK_MS = 120_000
const AGENT_TRAILER_MARKERS = [
  'nuvro-builder[bot]',
  'devin',
  'claude',
  'cursor',
  'codex',
  'chatgpt',
  'openai',
]
const PAIN_ID_RE =
  /\b(view\.incident\.[A-Za-z_-]+|(inbox|boot|mainloop|teamchat|turns|acp|updater|browser|listener|team|gate)\.[a-z_-]+)\b/
const SCORE_MOVE_RE = /score.{0,60}?\b\d{1,3}\b.{0,30}?(->|→|\bto\b).{0,20}?\b\d{1,3}\b/i

export interface TeamRun {
  member: string
  engine: string | null
  start: number
  end: number
}

export async function readTeamRuns(root: string): Promise<TeamRun[]> {
  const rows = await readJsonLinesFile(runsPath(root)).catch(() => [])
  return rows.flatMap(row => {
    const [member, end, seconds] = [textOf(row.member), Date.parse(textOf(row.at)), numberOf(row.seconds)]
    if (!member || Number.isNaN(end) || seconds === null) return []
    return { member, engine: textOf(row.engine) || null, start: end - seconds * 1000, end }
  })
}

/** Not every engine signs its commits, so one made during a run of the owner counts as that run's. */
export function attributeCommits({ commits }: PullRequest, ownerRuns: TeamRun[], agentCommitEmail: string) {
  const found: Pick<PullRequestRecord, 'humanCommits' | 'runCommits'> = { humanCommits: [], runCommits: [] }
  for (const { oid, headline, body, time } of commits) {
    if (/^Merge\b/.test(headline) || isAgentCommitBody(body, agentCommitEmail)) continue
    const run = ownerRuns.find(({ start, end }) => time >= start - RUN_SLACK_MS && time <= end + RUN_SLACK_MS)
    if (run)
      found.runCommits.push({
        oid: shortOid(oid),
        engine: run.engine,
        runEndedAt: new Date(run.end).toISOString(),
      })
    else found.humanCommits.push(shortOid(oid))
  }
  return found
}

/** Runs are logged only at their end, so a commit may later prove to be a member's. One that was rewritten can't. */
export async function countHumanCommits({ history }: Pass, handoff: Handoff, record: PullRequestRecord) {
  const { number, humanCommits, commitOids, flaggedCommits = [] } = record
  const stepIn = { kind: 'fix', source: `pr#${number}:commits` } as const
  if (humanCommits.length > 0) {
    record.flaggedCommits = unique([...flaggedCommits, ...humanCommits])
    const detail = `commits outside an agent run and without an agent trailer on PR #${number}: ${humanCommits.join(', ')}`
    await history.addStepIn(handoff, stepIn, detail)
  } else if (flaggedCommits.every(flagged => commitOids.some(oid => oid.startsWith(flagged)))) {
    const why = `every commit on PR #${number} has an agent trailer or falls inside a ${handoff.owner} run in runs.jsonl`
    await history.retractStepIn(handoff, stepIn, why)
  }
}

/** If a pull request shows a pain's scores but names no handoff, a person must have asked for it. */
export async function countRelays({ state, history }: Pass, listed: PullRequest[]): Promise<void> {
  for (const { number, body, createdAt } of listed) {
    const painId = PAIN_ID_RE.exec(body)?.[0]
    const isRelay = painId && !body.includes(MARKER) && /pain finder/i.test(body) && SCORE_MOVE_RE.test(body)
    const isNew =
      Date.parse(createdAt ?? '') >= Date.parse(state.startedAt) && !state.seenRelayPrs.includes(number)
    if (!isRelay || !isNew) continue
    state.seenRelayPrs.push(number)
    const detail = `PR #${number} fixed ${painId} without an automatic handoff`
    await history.addStepIn(undefined, { kind: 'relay', source: `pr#${number}` }, detail)
  }
}

export async function checkRevisions({ state, tasks, history, now }: Pass): Promise<void> {
  const watched = state.handoffs.filter(
    ({ landedAt }) => landedAt && now() - Date.parse(landedAt) <= REVISION_WATCH_DAYS * DAY_MS,
  )
  if (watched.length === 0) return
  const fixes = (await tasks.revisions(REVISION_WATCH_DAYS + 3)).filter(({ kind }) => kind === 'fix')

  for (const handoff of watched) {
    const pr = handoff.prs.find(({ mergedAt }) => mergedAt === handoff.landedAt) ?? handoff.prs.at(-1)
    if (!pr) continue
    const fix = fixes.find(({ landing }) => {
      const { hash, subject } = recordOf(landing)
      return (
        [...pr.commitOids, pr.mergeCommit].includes(textOf(hash)) ||
        textOf(subject).includes(`(#${pr.number})`)
      )
    })
    if (!fix) continue
    const subjects = listOf(fix.revised_by).map(commit => lineStart(recordOf(commit).subject, 80))
    const detail = `a person changed the landed fix within 72 hours: ${subjects.join('; ')}`
    await history.addStepIn(handoff, { kind: 'fix', source: `pr#${pr.number}:revised` }, detail)
  }
}

function isAgentCommitBody(body: string, agentCommitEmail: string): boolean {
  const markers = [...AGENT_TRAILER_MARKERS, agentCommitEmail.toLowerCase()]
  const trailers = body.toLowerCase().match(/^[ \t]*co-authored-by[ \t]*:.*/gm) ?? []
  return trailers.some(trailer => markers.some(marker => trailer.includes(marker)))
}
