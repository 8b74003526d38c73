import type { Refusal } from '../../base/answers'
import { answerOrRefuse, refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import type { PageMessage } from '../../security/pages'

export interface MemberLifecycleNeeds {
  isTrustedSender: (message: PageMessage) => boolean
  /** The local project that a request names, or null. */
  memberProjectRootAsync: (payload: unknown) => Promise<string | null>
}

export type MemberLifecycleRoute = ReturnType<typeof createMemberLifecycleRoute>

/**
 * The way of every request that renames, archives or removes a member. A project takes one at a time, so that a
 * member's profile and chats change together.
 */
export function createMemberLifecycleRoute(needs: MemberLifecycleNeeds) {
  const { isTrustedSender, memberProjectRootAsync } = needs
  const memberLifecycleRoutes = createKeyedQueue()

  return async function memberLifecycleRoute<Answer>(
    message: PageMessage,
    payload: unknown,
    action: (projectRoot: string) => Answer | Promise<Answer>,
  ): Promise<Answer | Refusal> {
    if (!isTrustedSender(message)) return refuse('Untrusted sender')
    return answerOrRefuse(async () => {
      const root = await memberProjectRootAsync(payload)
      if (!root) return refuse('Select a local workspace first')
      return memberLifecycleRoutes(root, () => action(root))
    })
  }
}
