import { goalCopyForCommand, type TeamHubFilmRoom, type TeamHubGoalPacket } from '../../../lib/teamHub/model'
import type { Message } from '../../../types'

const ARTIFACT_LABELS: Record<TeamHubFilmRoom['artifactKind'], string> = {
  diff: 'changes',
  output: 'output',
  receipt: 'receipt',
  none: 'none yet',
}

/** What the person reads first in a room that they open from a goal. */
export function buildTeamBriefingMessage(packet: TeamHubGoalPacket, ownerLabel: string): Message {
  const { planReview: plan, filmRoom: film } = packet
  const lines = [
    'Briefing first. Skim this, then reply with one plain next move: approve, hold, ask a question, or change the owner.',
    '',
    `Goal: ${goalCopyForCommand(packet.goalLine)}`,
    `Owner: ${ownerLabel}`,
    `Decision: ${packet.decisionLine}`,
    `Risk: ${packet.riskLine}`,
    `Context: ${packet.contextLine}`,
    ...[plan.planLine, plan.reviewLine, plan.humanLine],
    `Next move: ${packet.nextAction}`,
    '',
    'I will keep execution inside the task thread and leave proof before asking you to accept anything.',
    '',
    'Proof:',
    `Artifact (${ARTIFACT_LABELS[film.artifactKind]}):`,
    ...[film.artifactExcerpt, film.transcriptLine, film.artifactRef, film.receiptLine],
    ...[
      film.validatorLine,
      film.tasteLine,
      film.testsLine,
      ...film.replayLines,
      film.riskLine,
      film.nextMove,
    ],
  ]
  return {
    id: `m_teamhub_${crypto.randomUUID()}`,
    role: 'assistant',
    createdAt: Date.now(),
    origin: 'task',
    statusLabel: 'Team briefing',
    text: lines.join('\n'),
  }
}
