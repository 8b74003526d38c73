/** Assigns pains to owners, each with a task and a line at the top of their inbox. */

import { unique } from '../../base/lists'
import { FALLBACK_OWNER } from '../detectors/detector'
import type { JudgeContext } from '../finder/analysis'
import type { PainReport } from '../finder/report'
import { type Candidate, DAILY_CAP, pickCandidate } from './candidate'
import { awaitsFix, type Handoff } from './handoffState'
import { inboxOf } from './inbox'
import { type Pass, stampOf, tell } from './pass'
import { whyNotRunnable } from './teamRoot'
import { ownerInboxLine, ownerTags } from './texts'

/** One at a time, as each makes its owner busy for the next choice. */
export async function fileEligible(pass: Pass, report: PainReport, judge: JudgeContext): Promise<void> {
  const runnable = new Set<string>()
  for (const slug of unique([FALLBACK_OWNER, ...report.pains.map(({ owner }) => owner)]))
    if (!(await whyNotRunnable(pass.root, slug))) runnable.add(slug)

  const filed: Handoff[] = []
  let painIds: string[] | undefined
  const passedOver = new Map<string, string>()
  let reason: string | null = null
  // Allows one more than the cap, for a view incident.
  while (!reason && filed.length <= DAILY_CAP) {
    const choice = pickCandidate(report, pass.state.handoffs, slug => runnable.has(slug))
    for (const { id, why } of choice.skipped) passedOver.set(id, why)
    if (choice.candidate) {
      painIds ??= (await judge.analyzeAt(Date.parse(report.generatedAt))).map(({ id }) => id)
      filed.push(await fileHandoff(pass, choice.candidate, report, painIds))
    }
    reason = choice.reason
  }

  for (const { painId } of filed) passedOver.delete(painId)
  const filedAll = filed.map(({ id }) => id)
  const skipped = [...passedOver].map(([id, why]) => ({ id, why }))
  Object.assign(pass.events, { filed: filedAll[0] ?? null, skipped, reason, filedAll })
}

/** Reassigns work that hasn't begun if its owner can't run. */
export async function moveStuck(pass: Pass): Promise<void> {
  const { root, state, tasks, history } = pass
  if (await whyNotRunnable(root, FALLBACK_OWNER)) return

  for (const handoff of state.handoffs.filter(awaitsFix)) {
    const { owner: from, task: oldTask, prs, movedFrom = [] } = handoff
    const why = await whyNotRunnable(root, from)
    if (!why || from === FALLBACK_OWNER || prs.some(pr => pr.state === 'OPEN')) continue

    handoff.owner = FALLBACK_OWNER
    handoff.movedFrom = [...movedFrom, { owner: from, at: stampOf(pass), why }]
    handoff.task = await tasks.delegate(handoff)
    const task = handoff.task?.ref ?? null
    await tasks.backlog(oldTask, `moved to ${FALLBACK_OWNER}${task ? ` as ${task}` : ''}: ${from} ${why}`)
    await inboxOf(root, from).checkOff(ownerTags(handoff), `moved to ${FALLBACK_OWNER}: ${from} ${why}`)
    await inboxOf(root, FALLBACK_OWNER).insert(ownerInboxLine(handoff))
    await history.log(handoff, 'moved', { from, to: FALLBACK_OWNER, why, task })
    tell(pass, 'moved', handoff)
  }
}

async function fileHandoff(pass: Pass, pain: Candidate, report: PainReport, painIds: string[]) {
  const { owner, title, score, rank, guard, evidence, firstCheck, source, routedFrom } = pain
  const { date, generatedAt, windowDays } = report
  const { events } = pain.frequency
  const handoff: Handoff = {
    id: `ph-${date}-${pain.id}`,
    painId: pain.id,
    owner,
    title,
    filedAt: stampOf(pass),
    filedDate: date,
    status: 'open',
    teamRoot: pass.root,
    baseline: { score, rank, events, guard, evidence, firstCheck, source, generatedAt, windowDays, painIds },
    task: null,
    prs: [],
    judgedPrs: [],
    landedAt: null,
    checks: [],
    stepIns: [],
    reopenCount: 0,
    events: [],
    ...(routedFrom && { routedFrom }),
  }
  handoff.task = await pass.tasks.delegate(handoff)
  await inboxOf(pass.root, owner).insert(ownerInboxLine(handoff))
  pass.state.handoffs.push(handoff)
  await pass.history.log(handoff, 'filed', {
    score,
    rank,
    task: handoff.task?.ref ?? null,
    guard: guard.value,
  })
  return handoff
}
