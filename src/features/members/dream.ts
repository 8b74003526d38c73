/** Shows what a review of a teammate's memory would send, and sends what the person approved. */
import type { MainBridge } from '../../../bridge/main'
import type { MemberDream } from '../../lib/members/dream/memberDream'
import type { MemberLifecycleRoute } from '../../lib/members/lifecycle/memberLifecycleRoute'

export interface DreamFeatureNeeds {
  bridge: MainBridge
  /** The member can't be archived while its review is under way. */
  route: MemberLifecycleRoute
  dream: MemberDream
}

export function dreamFeature({ bridge, route, dream }: DreamFeatureNeeds): void {
  bridge.handle('prepareMemberDream', (payload, message) =>
    route(message, payload, async root => ({ ok: true, preview: await dream.prepare(root, payload.slug) })),
  )

  bridge.handle('reviewMemberDream', (payload, message) =>
    route(message, payload, async root => ({
      ok: true,
      review: await dream.review(root, payload.slug, payload),
    })),
  )
}
