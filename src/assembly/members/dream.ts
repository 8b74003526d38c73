/** The review of a teammate's memory by the cloud engine. */
import { dreamFeature } from '../../features/members/dream'
import { createOneShotTurn } from '../../lib/cloudEngine/oneShotTurn'
import { createDreamTurn } from '../../lib/members/dream/dreamTurn'
import { createMemberDream } from '../../lib/members/dream/memberDream'
import { createRecentChatReader } from '../../lib/members/dream/recentChat'
import type { Areas } from '..'

export function assembleMemberDream(areas: Areas): void {
  const { account, backend, cloudEngine, members, projects, security, threads } = areas
  const oneShotTurn = createOneShotTurn({
    getConfigPayloadAsync: account.getConfigPayloadAsync,
    resolveNuvro2BackendUrl: cloudEngine.resolveNuvro2BackendUrl,
    streamSsePostWithRetry: backend.streamSsePostWithRetry,
  })
  dreamFeature({
    bridge: security.bridge,
    route: members.memberLifecycleRoute,
    dream: createMemberDream({
      recentChat: createRecentChatReader({ readProjectsAsync: projects.readProjectsAsync, threads }),
      turn: createDreamTurn(oneShotTurn),
    }),
  })
}
