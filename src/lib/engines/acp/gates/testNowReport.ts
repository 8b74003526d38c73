/** Which test of the agents can be run now, and what comes after it. It names commands and runs none. */
import { type Fields, finiteNumber, hasText, listOf, recordOf } from '../../../base/json/fields'

const POST_APPROVAL_REFRESH = 'npm run acp:post-approval-refresh'

export interface TestNowSources {
  /** Null when it can't be read. */
  brief: Fields | null
  next: Fields | null
  stateDir: string
  /** Null when the report isn't written. */
  outputPath: string | null
}

export type TestNowReport = ReturnType<typeof buildTestNowReport>

export function buildTestNowReport({ stateDir, outputPath, ...read }: TestNowSources) {
  const [brief, next] = [read.brief ?? {}, read.next ?? {}]
  const live = stageOf(next.currentApprovalStages, 'confirmed_live_proof_current_queue')
  const install = stageOf(next.currentApprovalStages, 'registry_binary_install_batch')
  const afterInstalls = stageOf(next.futureApprovalStages, 'confirmed_live_proof_after_installs')
  const exposure = stageOf(next.futureApprovalStages, 'product_exposure_approval')
  const recommended =
    live && recommendedLiveAlternative(alternativesOf(live), recordOf(brief.nextApproval).label)

  const trustFailures = Object.entries({
    approval_brief_missing: !read.brief,
    approval_next_missing: !read.next,
    approval_brief_not_ok: brief.ok !== true,
    approval_next_not_ok: next.ok !== true,
    approval_brief_boundary_not_safe: !hasSafeBoundary(brief),
    approval_next_boundary_not_safe: !hasSafeBoundary(next),
    approval_next_trust_failures: !Array.isArray(next.trustFailures) || next.trustFailures.length > 0,
    live_proof_stage_missing: !live,
    recommended_live_test_missing: !recommended,
  }).flatMap(([failure, applies]) => (applies ? failure : []))
  const count = (name: string) =>
    finiteNumber(recordOf(brief.counts)[name] ?? recordOf(next.counts)[name]) ?? 0

  return {
    schema: 'nuvro.acp_test_now.v1',
    ok: trustFailures.length === 0,
    complete: brief.complete === true || next.complete === true,
    checkedAt: new Date().toISOString(),
    stateDir,
    outputPath,
    noAgentStarted: true,
    noInstallStarted: true,
    noDownloadStarted: true,
    noPaidTurnsStarted: true,
    proofBoundary:
      'Read-only ACP test guide. It prints commands from trusted receipts and does not execute ACP agents, installs, downloads, paid turns, or product exposure approval.',
    safeStatusCommands: [
      'npm run acp:approval-brief',
      'npm --silent run overnight:heartbeat:status -- --chat',
    ],
    quickLiveTest: recommended && {
      ...recommended,
      approvalRequired: true,
      mayStartPaidOrInteractiveTurns: true,
    },
    afterLiveTestCommands: [
      POST_APPROVAL_REFRESH,
      'npm run acp:completion-audit',
      'npm run acp:approval-status',
    ],
    allCurrentLiveProof: live && currentStage(live),
    registryInstall: install && {
      ...currentStage(install),
      approvalRequired: true,
      mayDownloadOrInstall: true,
    },
    futureAfterInstalls: afterInstalls && {
      stageId: afterInstalls.id,
      count: afterInstalls.count ?? null,
      ...futureStep(afterInstalls),
    },
    futureProductExposure: exposure && { stageId: exposure.id, ...futureStep(exposure) },
    counts: {
      liveTurns: count('missingConfirmedLiveTurns'),
      installs: count('installableBinaryAgents'),
      liveProved: count('liveProved'),
      approvedForDesktop: count('approvedForDesktop'),
      trustFailures: trustFailures.length,
    },
    trustFailures,
  }
}

/** The report for somebody at a terminal. */
export function testNowGuide(report: TestNowReport): string {
  const { counts, trustFailures, quickLiveTest: quick, registryInstall: install } = report
  const section = (heading: string, lines: string[] = []) => (lines.length > 0 ? ['', heading, ...lines] : [])
  const choice = ({ label, agentIds, command }: Alternative) => [
    `# ${label}: ${agentIds.join('+') || 'all'}`,
    command,
  ]
  const [installAll] = install?.commands ?? []
  const afterInstalls = report.futureAfterInstalls?.command
  const exposure = report.futureProductExposure?.command
  return [
    `ACP test-now guide: ${report.ok ? 'ok' : 'failed'} status=${report.complete ? 'complete' : 'pending'}`,
    `remaining liveTurns=${counts.liveTurns} installs=${counts.installs} proved=${counts.liveProved} approved=${counts.approvedForDesktop}`,
    ...(report.ok ? [] : [`trustFailures=${trustFailures.join('+')}`]),
    ...section('1. Safe status checks', report.safeStatusCommands),
    ...section(
      '2. Test Claude/Codex ACP now (approval required; may start paid or interactive turns)',
      quick ? [...choice(quick), ...report.afterLiveTestCommands] : [],
    ),
    ...section(
      '3. Test all currently command-resolvable ACP agents (approval required)',
      report.allCurrentLiveProof?.commands,
    ),
    ...section(
      '4. Install missing registry agents before testing them (approval required; downloads/install writes)',
      install && installAll
        ? [
            ...install.alternatives.slice(0, 4).flatMap(choice),
            '# all installable registry agents',
            installAll,
          ]
        : [],
    ),
    ...section(
      '5. After installs, refresh then resume live proof',
      afterInstalls ? [POST_APPROVAL_REFRESH, afterInstalls] : [],
    ),
    ...section('6. After live proof, approve Desktop exposure', exposure ? [exposure] : []),
    report.proofBoundary,
    ...(report.outputPath ? [`wrote=${report.outputPath}`] : []),
  ].join('\n')
}

interface Alternative {
  label: string
  agentIds: string[]
  command: string
}

const stageOf = (stages: unknown, id: string): Fields | null =>
  listOf(stages)
    .map(recordOf)
    .find(stage => stage.id === id) ?? null

const currentStage = (stage: Fields) => ({
  stageId: stage.id,
  count: stage.count ?? null,
  commands: [...new Set([stage.command, ...listOf(stage.commands)].filter(hasText))],
  alternatives: alternativesOf(stage),
})

const futureStep = ({ futureCommand, blockedUntil }: Fields) => ({
  command: hasText(futureCommand) ? futureCommand : null,
  blockedUntil: blockedUntil || null,
})

const alternativesOf = (stage: Fields): Alternative[] =>
  listOf(stage.alternativeCommands)
    .map(recordOf)
    .flatMap(({ label, agentIds, command }) =>
      hasText(command)
        ? {
            label: hasText(label) ? label : 'alternative',
            agentIds: listOf(agentIds).filter(hasText),
            command,
          }
        : [],
    )

function recommendedLiveAlternative(alternatives: Alternative[], wanted: unknown): Alternative | null {
  const labelled = (label: unknown) => alternatives.find(alternative => alternative.label === label)
  return labelled(wanted) ?? labelled('priority_candidates') ?? alternatives[0] ?? null
}

/** The brief's format has no flag for downloads. */
const hasSafeBoundary = (receipt: Fields): boolean =>
  [receipt.noAgentStarted, receipt.noInstallStarted, receipt.noPaidTurnsStarted].every(
    flag => flag === true,
  ) &&
  (receipt.noDownloadStarted === true || receipt.schema === 'nuvro.acp_approval_brief.v1')
