/** Waking a member, putting it to sleep, letting it keep working, and seeing where it stands. */
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { trimmedTextOf } from '../../lib/base/json/fields'
import { memberLoopSlug } from '../../lib/members/identity'
import type { KeepWorkingSwitch } from '../../lib/members/loops/keepWorkingSwitch'
import { memberLoopOptions, onlyDecides } from '../../lib/members/loops/loopOptions'
import type { LoopProcess } from '../../lib/members/loops/loopProcess'
import { BEING_REMOVED } from '../../lib/members/startWork'
import { autonomyPolicyRequiredResult } from '../../lib/security/confirmations'
import type { AutonomyPolicyScope, ProjectMemberLoopStatus } from '../../types'
import { createMemberGuard, type MemberGuardNeeds } from './memberGuard'

export interface StartGuardNeeds extends MemberGuardNeeds {
  bridge: MainBridge
  hasAutonomyPolicyConfirmation: (payload: unknown, scope: AutonomyPolicyScope) => boolean
}

export interface LoopsFeatureNeeds extends StartGuardNeeds {
  isLocked: (root: string, slug: string) => boolean
  loops: LoopProcess
  keepWorkingSwitch: KeepWorkingSwitch
  projectMemberLoopStatus: (root: string, slug: string) => Promise<ProjectMemberLoopStatus>
}

export function loopsFeature(needs: LoopsFeatureNeeds): void {
  const { bridge, hasAutonomyPolicyConfirmation, isLocked, loops } = needs
  const { keepWorking, putToSleep, stopWork, setSpendLimit } = needs.keepWorkingSwitch
  const guard = createMemberGuard(needs)

  bridge.handle('runMemberLoop', async (request, message) => {
    const member = await guard.existing(request, message)
    if (!member.ok) return member
    const options = memberLoopOptions(request.opts)
    if (!onlyDecides(options) && !hasAutonomyPolicyConfirmation(request, 'member-loop-run'))
      return autonomyPolicyRequiredResult()
    return answerOrRefuse(() =>
      loops.startMemberLoopProcess(message.sender, member.root, member.slug, options),
    )
  })

  bridge.handle('stopMemberLoop', async (request, message) => {
    if (!needs.isTrustedSender(message)) return refuse('untrusted sender')
    const root = await needs.safeProjectPathAsync(request.projectPath)
    const [slug, runId] = [memberLoopSlug(request.slug), trimmedTextOf(request.runId)]
    // The loop of a project that has left the list can still be stopped by its id.
    return root && slug ? stopWork(root, slug, runId) : loops.stopMemberLoopProcess(root, slug, runId)
  })

  bridge.handle('setMemberLoopAlwaysOn', async (request, message) => {
    const member = await guard.existing(request, message)
    if (!member.ok) return member
    const { root, slug } = member
    if (request.on !== true) return putToSleep(root, slug, request)
    if (isLocked(root, slug)) return refuse(BEING_REMOVED)
    if (!hasAutonomyPolicyConfirmation(request, 'member-loop-run')) return autonomyPolicyRequiredResult()
    return answerOrRefuse(() => keepWorking(root, slug, request, message.sender))
  })

  bridge.handle('setMemberSpendLimit', async (request, message) => {
    const member = await guard.named(request, message)
    if (!member.ok) return member
    return answerOrRefuse(() => setSpendLimit(member.root, member.slug, request.dailyCapUsd))
  })

  bridge.handle('getProjectMemberLoopStatus', async (request, message) => {
    const member = await guard.existing(request, message)
    if (!member.ok) return member
    return answerOrRefuse(async () => ({
      ok: true,
      loopStatus: await needs.projectMemberLoopStatus(member.root, member.slug),
    }))
  })
}
