import type { PageMessage } from '../security/pages'

export interface MemberLifecycleNeeds {
  isTrustedSender: (message: PageMessage) => boolean
  /** The local project that a request names, or null. */
  memberProjectRootAsync: (payload: unknown) => Promise<string | null>
}

type Refusal = { ok: false; error: string }

/**
 * The way of every request that hires, renames, archives or removes a member. A project takes one at a time, so that a
 * member's profile and chats change together.
 */
export function createMemberLifecycleRoute(needs: MemberLifecycleNeeds) {
  const { isTrustedSender, memberProjectRootAsync } = needs
  const memberLifecycleRoutes = new Map<string, Promise<unknown>>()

  return async function memberLifecycleRoute<Answer>(
    message: PageMessage,
    payload: unknown,
    action: (projectRoot: string) => Answer | Promise<Answer>,
  ): Promise<Answer | Refusal> {
    if (!isTrustedSender(message)) return refuse('Untrusted sender')
    try {
      const root = await memberProjectRootAsync(payload)
      if (!root) return refuse('Select a local workspace first')
      const run = () => action(root)
      const request = (memberLifecycleRoutes.get(root) ?? Promise.resolve()).then(run, run)
      memberLifecycleRoutes.set(root, request)
      try {
        return await request
      } finally {
        if (memberLifecycleRoutes.get(root) === request) memberLifecycleRoutes.delete(root)
      }
    } catch (error) {
      return refuse(error instanceof Error ? error.message : String(error))
    }
  }
}

const refuse = (error: string): Refusal => ({ ok: false, error })
