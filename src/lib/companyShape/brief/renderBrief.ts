/** The status packet as one page of plain text. It only selects, orders and words; all judgements are the packet's. */
import { listOf, recordOf, textOf } from '../../base/json/fields'
import { decisionLines, productionLines } from './commandLines'
import { closeoutLines, laneLines } from './receiptLines'
import { type BriefPacket, freshnessLine, line, receiptStatus, relPath, stateValue, truth } from './values'

const MOST_GUARDRAILS = 4

export const renderBrief = (packet: BriefPacket, projectRoot: string): string =>
  [
    missionLines(packet),
    ['Human ask:', humanAsk(packet), runwayLine(packet), postMergeLine(packet, projectRoot)],
    [
      ...laneLines(packet, projectRoot),
      ...closeoutLines(packet, projectRoot),
      ...productionLines(packet),
      ...decisionLines(packet),
      ...gateLines(packet),
    ],
    nextStepLines(packet),
    guardrailLines(packet),
  ]
    .map(paragraph => paragraph.join('\n'))
    .join('\n\n')

const missionLines = ({ generatedAt, verdict, topBlocker, missionAudit: audit }: BriefPacket) => [
  'Company shape decision brief',
  `Generated: ${generatedAt}`,
  `Verdict: ${verdict}`,
  `Top blocker: ${topBlocker}`,
  line(
    'Mission audit',
    stateValue(audit?.status),
    `${stateValue(audit?.completeCount)}/${stateValue(audit?.totalCount)} complete`,
    `safe to mark complete ${truth(audit?.safeToMarkComplete)}`,
  ),
  `Mission operator gap: ${stateValue(audit?.nextOperatorGap || audit?.primaryGap)}`,
  `Mission durable gap: ${stateValue(audit?.durableCompletionGap)}`,
  `Mission checklist: ${missionChecklistLine(audit)}`,
]

function missionChecklistLine(audit: BriefPacket['missionAudit']) {
  const checklist = listOf(audit?.promptToArtifactChecklist)
  const item = checklist.find(({ satisfied }) => !satisfied) ?? checklist[0]
  if (!item) return 'missing prompt-to-artifact checklist'
  return line(
    item.id,
    item.satisfied ? 'done' : 'missing',
    `artifact ${item.artifacts[0] || 'none'}`,
    `command ${item.commands[0] || 'none'}`,
    `missing ${item.missing[0] || 'none'}`,
  )
}

const humanAsk = ({ nextHumanAsk }: BriefPacket) =>
  nextHumanAsk
    ? nextHumanAsk
        .replace(/^```(text)?/i, '')
        .replace(/```$/, '')
        .trim()
    : 'Hold until the next safe command refreshes proof.'

function runwayLine({ splitLaneDecision: decision, approvalFreshness }: BriefPacket) {
  const freshness = decision?.preflightFreshness ?? approvalFreshness?.preflightFreshness
  // Next to a hold, "fresh" would look like permission to ask.
  const isHeld = decision?.state === 'hold-for-refresh' && freshness?.status === 'fresh'
  return line(
    'Decision runway',
    `decision ${stateValue(decision?.state)}`,
    freshnessLine(isHeld ? { ...freshness, status: 'notAskable' } : freshness),
  )
}

function postMergeLine({ latestPostMergeProofInventory: inventory }: BriefPacket, projectRoot: string) {
  const ci = inventory?.backendCi
  const local = recordOf(inventory?.proofInventory?.manualLocalVerification)
  const worktree = local.worktreeClean ? 'clean' : `dirty ${listOf(local.dirtyFiles).length} files`
  const cleanliness = typeof local.worktreeClean === 'boolean' ? worktree : 'unknown-clean'
  const first = (blockers: unknown, about: RegExp) => listOf(blockers).find(each => about.test(textOf(each)))
  const blocker =
    first(ci?.blockers, /backend CI|Deploy Gate/i) ??
    first(inventory?.blockers, /production execution proof|manual production proof/i) ??
    inventory?.blockers[0]
  return line(
    'Post-merge inventory',
    receiptStatus(inventory, 'missing-post-merge-proof-inventory'),
    `backend proof ${stateValue(ci?.status)}`,
    `GitHub Actions ${stateValue(ci?.githubActions?.status || ci?.status)}`,
    `manual proof ${ci?.manualProofPath?.status || 'not-declared'}`,
    `manual local ${local.status || 'not-declared'} (${local.proofScope || 'unknown-scope'}, ${cleanliness})`,
    `head ${stateValue(inventory?.backendHeadConsistency?.latestCiHeadSha)}`,
    `receipt ${relPath(projectRoot, inventory?.receiptPath)}`,
    `blocker ${blocker || 'none'}`,
  )
}

function gateLines({ approvalFreshness, feedbackGate: gate }: BriefPacket) {
  const preflight = approvalFreshness?.preflightFreshness
  return [
    line(
      'Preflight',
      stateValue(preflight?.status),
      `expires ${stateValue(preflight?.expiresAt)}`,
      `remaining ${stateValue(preflight?.remainingSeconds)}s`,
    ),
    line(
      'Full-batch gate',
      stateValue(gate?.approvalHandoff?.state || gate?.gateRefresh?.status),
      `blocker ${stateValue(approvalFreshness?.blockerKind)}`,
    ),
  ]
}

const nextStepLines = ({
  nextSafeCommand: next,
  splitLaneDecision,
  approvalFreshness,
  safeToAct,
}: BriefPacket) => [
  `Next safe command: ${stateValue(next?.command)}`,
  `Why: ${stateValue(next?.reason)}`,
  line(
    'Authority',
    `safeToAskHumanApproval=${truth(splitLaneDecision?.safeToAskHumanApproval || approvalFreshness?.safeToAskHumanApproval)}`,
    `safeToAct=${truth(safeToAct || next?.safeToAct)}`,
    `externalActionsAllowed=${truth(next?.externalActionsAllowed)}`,
  ),
]

function guardrailLines({ guardrails }: BriefPacket) {
  const shown = guardrails?.length ? guardrails : ['no external action without explicit human approval']
  return ['Guardrails:', ...shown.slice(0, MOST_GUARDRAILS).map(guardrail => `- ${guardrail}`)]
}
