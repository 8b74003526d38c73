import { expect, test } from 'vitest'
import { type BatchProject, batchProject } from '../../../../test/support/companyShape'
import { renderBrief } from './renderBrief'

const briefOf = async ({ status, root }: BatchProject) => renderBrief(await status(), root).split('\n')
const including = (...lines: unknown[]) => expect.arrayContaining(lines)

test('an empty packet still has every line', () => {
  const lines = renderBrief({}, '/garden').split('\n')
  expect([lines.length, lines[0], lines[10], lines[62], lines[67]]).toEqual([
    68,
    'Company shape decision brief',
    'Hold until the next safe command refreshes proof.',
    'Next safe command: unknown',
    '- no external action without explicit human approval',
  ])
})

test('while no lane may be asked about, it tells how to hold and stop, but not how to approve', async () => {
  const project = batchProject()
  project.lanePacket('lane-b-transport', 200)
  const lines = await briefOf(project)
  expect(lines).toEqual(
    including(
      expect.stringMatching(
        /^Decision runway: decision hold-for-refresh; status notAskable; remaining 100s; /,
      ),
      'Latest feedback closure approval: missing-feedback-closure-approval; lane none; approved false; receipt none',
      expect.stringMatching(/^Approval note command: suppressed until decision is ready; run npm run /),
      'Stop note command: nuvro task note TRQ-309 "Human stop: Stop controlled merge/deploy/live canary for the current split-lane approval window."',
      'After hold command: npm run feedback-batch:lane-ask-bundle -- --attempts 3 --interval-ms 10000',
    ),
  )
  expect(lines.join('\n')).not.toContain('```')
})

test('a lane that is ready gets its own three notes, whichever lane the last bundle was about', async () => {
  const project = batchProject()
  project.receipt('lane-ask-bundle', { laneId: 'lane-a-scheduler' })
  project.lanePacket('lane-b-transport')
  expect(await briefOf(project)).toEqual(
    including(
      'Approval text: Approve controlled merge/deploy/live canary for lane-b-transport only.',
      'Approval source: not captured yet; use --approval-source human after the exact Human approval note',
      'Approval ref expiry: latest-human-approval must be used within 10 minutes of the exact Human approval note',
      expect.stringMatching(/^Hold note command: .* for lane-b-transport\."$/),
      expect.stringMatching(
        /^Latest lane packet: ready-for-human-decision; current true; .*; receipt nuvro\/runs\//,
      ),
      'Authority: safeToAskHumanApproval=true; safeToAct=false; externalActionsAllowed=false',
    ),
  )
})

test('after production it shows how each check came out', async () => {
  const project = batchProject()
  project.receipt('lane-closeout-audit', {
    executionPlan: { approved: true, valid: false },
    executionResult: { complete: false, blockers: ['no deploy', 'no canary'] },
    feedbackApproval: { status: 'waiting' },
  })
  project.receipt('parent-closeout-review', {
    inputs: { closeoutAudit: { valid: true }, consistency: { blockers: ['two lanes'] } },
  })
  project.receipt('parent-completion-audit', {
    reviewChecklist: [{ id: 'a', ok: true }, {}, { id: 'c' }, { id: 'd' }],
  })
  project.receipt('post-merge-proof-inventory', {
    status: 'needs-production-proof',
    backendCi: { status: 'ci-failing', blockers: ['backend CI is failing'] },
    proofInventory: {
      manualLocalVerification: { status: 'passed', worktreeClean: false, dirtyFiles: ['a', 'b'] },
    },
    blockers: ['production execution proof is missing'],
  })
  expect(await briefOf(project)).toEqual(
    including(
      'Closeout inputs: plan=pass; result=blocked (no deploy); feedback approval=waiting; mutation=missing',
      'Parent closeout inputs: closeout=pass; report=missing; send approval=missing; send receipt=missing; consistency=blocked (two lanes)',
      'Parent completion checks: a=pass; check=blocked; c=blocked',
      expect.stringMatching(
        /GitHub Actions ci-failing; manual proof not-declared; manual local passed \(unknown-scope, dirty 2 files\); .*; blocker backend CI is failing$/,
      ),
    ),
  )
})
