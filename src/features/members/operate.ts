/** One piece of a member's work on the person's word, and their review of what a member proposes. */
import { recordOf, trimmedTextOf } from '../../lib/base/json/fields'
import type { RunNuvroMemberCommand } from '../../lib/members/memberCommand'
import { createExperimentReview } from '../../lib/members/operate/experimentReview'
import type { OperateRuns } from '../../lib/members/operate/operateRuns'
import { autonomyPolicyRequiredResult } from '../../lib/security/confirmations'
import type { StartGuardNeeds } from './loops'
import { createMemberGuard } from './memberGuard'

export interface OperateFeatureNeeds extends StartGuardNeeds {
  operates: OperateRuns
  runNuvroMemberCommand: RunNuvroMemberCommand
}

export function operateFeature(needs: OperateFeatureNeeds): void {
  const { bridge, hasAutonomyPolicyConfirmation, operates } = needs
  const guard = createMemberGuard(needs)
  const review = createExperimentReview(needs.runNuvroMemberCommand)

  bridge.handle('runMemberOperate', async (request, message) => {
    const member = await guard.existing(request, message)
    if (!member.ok) return member
    const { root, slug } = member
    const options = recordOf(request.opts)
    if (options.execute !== false && !hasAutonomyPolicyConfirmation(request, 'member-operate'))
      return autonomyPolicyRequiredResult()
    return operates.runMemberOperate(message.sender, { root, slug, options })
  })

  bridge.handle('getMemberOperateStatus', async (request, message) => {
    const member = await guard.named(request, message)
    if (!member.ok) return { ...member, running: false }
    const found = operates.activeTick(member.root, member.slug, trimmedTextOf(request.runId))
    return { ok: true, running: found !== undefined, runId: found?.runId ?? null }
  })

  bridge.handle('stopMemberOperate', async (request, message) => {
    const member = await guard.named(request, message)
    return member.ok
      ? operates.stopMemberOperate(member.root, member.slug, trimmedTextOf(request.runId))
      : member
  })

  bridge.handle('acceptMemberReview', async (request, message) => {
    const member = await guard.named(request, message)
    return member.ok ? review(member.root, member.slug, 'accept', request) : member
  })

  bridge.handle('discardMemberReview', async (request, message) => {
    const member = await guard.named(request, message)
    return member.ok ? review(member.root, member.slug, 'discard', request) : member
  })
}
