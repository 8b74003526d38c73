import { describe, expect, test } from 'vitest'
import { approvalBrief, approvalNext, gateReceipt } from '../../../../../test/fakes/acp/workspaceReceipts'
import type { Fields } from '../../../base/json/fields'
import { approvedAgentsOf } from './approvedAgents'
import { acpSafeText, compactAcpPostApprovalRefresh, compactAcpTestNow } from './compactReceipts'
import { buildProductExposure } from './productExposure'
import { buildTestNowReport, testNowGuide } from './testNowReport'

const reportOf = (brief: Fields = {}, next: Fields = {}) =>
  buildTestNowReport({
    brief: { ...approvalBrief, ...brief },
    next: { ...approvalNext, ...next },
    stateDir: '/state',
    outputPath: null,
  })

describe('the test-now report', () => {
  test.each([
    [{}, {}, []],
    [{}, { noDownloadStarted: undefined }, ['approval_next_boundary_not_safe']],
    [
      { noPaidTurnsStarted: 'true' },
      { trustFailures: undefined },
      ['approval_brief_boundary_not_safe', 'approval_next_trust_failures'],
    ],
    [{}, { currentApprovalStages: 'none' }, ['live_proof_stage_missing', 'recommended_live_test_missing']],
  ])('of %j and %j distrusts %j', (brief, next, trustFailures) => {
    expect(reportOf(brief, next)).toMatchObject({ ok: trustFailures.length === 0, trustFailures })
  })

  test('recommends the test that the brief names, else that of the priority candidates', () => {
    expect(testNowGuide(reportOf())).toContain('# priority_candidates: trowel\n')
    expect(testNowGuide(reportOf({ nextApproval: { label: 'alternative' } }))).toContain(
      '# alternative: all\n',
    )
  })

  test('lists a command once, four ways to install, and no empty section', () => {
    const alternativeCommands = [...'abcdef'].map(label => ({ label, command: `install ${label}` }))
    const install = { id: 'registry_binary_install_batch', commands: ['install all'], alternativeCommands }
    const report = reportOf({}, { currentApprovalStages: [...approvalNext.currentApprovalStages, install] })
    expect(report.allCurrentLiveProof?.commands).toHaveLength(1)
    const guide = testNowGuide(report)
    expect(guide).toContain('remaining liveTurns=3 installs=0 proved=1 approved=0')
    expect(guide).toContain('install d\n# all installable registry agents\ninstall all\nRead-only')
  })
})

describe('what a window sees', () => {
  test.each([
    ['FAIL:   npm run anything', null],
    ['then add --Confirm-Install', null],
    ['Fail: three  small\nwords', 'three small words'],
    ['x'.repeat(200), `${'x'.repeat(97)}...`],
  ])('of %j', (text, seen) => expect(acpSafeText(text, 100)).toBe(seen))

  test('holds no command', () => {
    const failed = { ok: false, status: 2, stderr: 'npm run it\nfail: no disk' }
    const seen = [
      compactAcpTestNow(reportOf()),
      compactAcpPostApprovalRefresh({ safeChain: { unsafeStepCommands: ['npm run it'], runs: [7, failed] } }),
    ]
    expect(JSON.stringify(seen)).not.toContain('npm')
    expect(seen).toMatchObject([
      { quickLiveTest: { commandAvailable: true }, afterLiveTestCommandsAvailable: 3 },
      {
        safeChain: {
          unsafeStepCount: 1,
          failedSteps: [{ id: 'safe_step', status: 2, stderrLines: ['no disk'] }],
        },
      },
    ])
  })
})

describe('the product exposure', () => {
  const exposureOf = (changes: Fields, approveLiveProved = true) =>
    buildProductExposure({
      gate: { ...gateReceipt, complete: true, ...changes },
      approveLiveProved,
      sources: { connectionGate: 'gate', outputPath: 'exposure' },
    })

  test('lets a proved agent run once it is approved, and is complete when all are', () => {
    expect(approvedAgentsOf(exposureOf({}, false))).toEqual([])
    expect(approvedAgentsOf(exposureOf({}))).toEqual([{ id: 'registry:sprout', label: 'Sprout' }])
    expect(exposureOf({})).toMatchObject({
      complete: false,
      blockedByLiveProof: [{ nextCommand: expect.stringContaining('--engine registry:trowel ') }],
    })
    expect(exposureOf({ registryAgents: { agents: [gateReceipt.registryAgents.agents[0]] } }).complete).toBe(
      true,
    )
  })

  test.each([
    [{ ok: 'true' }, 'connection_gate_not_ok'],
    [{ checkedAt: '2999-01-01T00:00:00Z' }, 'source_receipts_not_fresh'],
    [{ checkedAt: 'lately' }, 'source_receipts_not_fresh'],
    [{ connectedEngines: { 'cursor-acp': { exposedInDesktop: true } } }, 'cursor_acp_must_remain_deferred'],
    [{ registryAgents: null }, 'no_live_proved_agents_to_approve'],
  ])('of a gate with %j lets none run', (changes, code) => {
    const exposure = exposureOf(changes)
    expect(exposure.failures).toMatchObject([{ code }])
    expect(approvedAgentsOf(exposure)).toEqual([])
  })
})
