/**
 * Applies the judgement of landed fixes: a proven one frees its owner, and one that didn't help goes back with the
 * reasons.
 */

import { localDayKey } from '../../base/text/localDay'
import type { JudgeContext } from '../finder/analysis'
import type { Handoff } from './handoffState'
import { inboxOf } from './inbox'
import { type Judgement, judgeHandoff } from './judgement'
import { type Pass, stampOf, tell } from './pass'
import { ownerInboxLine, ownerTags } from './texts'

const CHECKS_KEPT = 14

/**
 * With `ids`, judges those at once; without, all that landed before today, so that there are logs from after the
 * landing.
 */
export async function closeLoops(pass: Pass, judge: JudgeContext, at: number, ids?: string[]): Promise<void> {
  const date = localDayKey(at)
  for (const handoff of pass.state.handoffs) {
    const { id, status, landedAt, painId } = handoff
    if (status !== 'landed' || !landedAt || !(ids ? ids.includes(id) : date > localDayKey(landedAt))) continue

    const judgement = await judgeHandoff(handoff, judge, at)
    const { outcome, baselineScore, score, sameWindowScore, reasons, notes } = judgement
    handoff.checks = [...handoff.checks, { date, outcome, score, sameWindowScore, reasons, notes }].slice(
      -CHECKS_KEPT,
    )
    if (outcome === 'proven') await prove(pass, handoff, judgement, date)
    else if (outcome === 'reopened') await reopen(pass, handoff, judgement, date)
    else if (!ids) continue
    else
      await pass.tasks.note(
        handoff,
        `Fix merged, but ${painId} still hurts on main right after the merge (score ${baselineScore} at filing, ${score} now). It stays open until it is green.`,
      )
    tell(pass, outcome, handoff)
  }
}

async function prove(pass: Pass, handoff: Handoff, judgement: Judgement, date: string) {
  const { baselineScore, score, guardHeld, notes } = judgement
  const stepIns = handoff.stepIns.length
  const closedWithoutHuman = stepIns === 0
  handoff.status = 'proven'
  handoff.provenAt = stampOf(pass)
  await pass.history.log(handoff, 'proven', {
    baselineScore,
    score,
    guardHeld,
    closedWithoutHuman,
    stepIns,
    notes,
  })
  const note = `proven ${date}: score ${baselineScore} to ${score}, guard held`
  await inboxOf(pass.root, handoff.owner).checkOff(ownerTags(handoff), note)
  const proof = `Proven by the pain finder on ${date}: score ${baselineScore} at filing, ${score} now, guard held.`
  await pass.tasks.note(handoff, closedWithoutHuman ? `${proof} Loop closed with no human.` : proof)
}

async function reopen({ root, history, tasks }: Pass, handoff: Handoff, judgement: Judgement, date: string) {
  const { baselineScore, score, guardHeld, reasons } = judgement
  handoff.status = 'reopened'
  handoff.reopenCount++
  handoff.landedAt = null
  await history.log(handoff, 'reopened', { baselineScore, score, guardHeld, reasons })
  await inboxOf(root, handoff.owner).insert(ownerInboxLine(handoff, reasons))
  await tasks.reopen(handoff, reasons.join('; '))
  await tasks.note(handoff, `Reopened by the pain finder on ${date}: ${reasons.join('; ')}`)
}
