/** The engine that each member runs on. */
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { listOf } from '../../lib/base/json/fields'
import type { MemberBrains } from '../../lib/members/brain/memberBrains'
import { memberLoopSlug } from '../../lib/members/identity'
import { listLocalMemberSlugsForProject } from '../../lib/members/roster/localTeam'
import type { PageMessage } from '../../lib/security/pages'

export interface BrainsFeatureNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  brains: MemberBrains
}

export function brainsFeature({
  bridge,
  isTrustedSender,
  safeProjectPathAsync,
  brains,
}: BrainsFeatureNeeds): void {
  const slugsIn = (list: unknown) => listOf(list).map(memberLoopSlug).filter(Boolean)

  bridge.handle('getMemberBrains', async ({ projectPath, slugs }, message) => {
    if (!isTrustedSender(message)) return refuse('untrusted sender')
    const root = await safeProjectPathAsync(projectPath)
    if (!root) return refuse('invalid project')
    const asked = slugsIn(slugs)
    const members = asked.length > 0 ? asked : slugsIn(await listLocalMemberSlugsForProject(root))
    return { ok: true, ...(await brains.memberBrainsForProject(root, members)) }
  })

  bridge.handle('setMemberBrain', async (choice, message) => {
    if (!isTrustedSender(message)) return refuse('untrusted sender')
    const root = await safeProjectPathAsync(choice.projectPath)
    if (!root) return refuse('invalid project')
    const slug = memberLoopSlug(choice.slug)
    if (!slug) return refuse('member slug required')
    return answerOrRefuse(async () => {
      const brain = await brains.writeMemberBrain(root, slug, choice.brain)
      return brain ? { ok: true, slug, brain } : refuse('member engine is invalid')
    })
  })
}
