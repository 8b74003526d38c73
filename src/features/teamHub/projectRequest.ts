/** What every request about a project's team passes first. */
import { refuse } from '../../lib/base/answers'
import { messageOf } from '../../lib/base/errors'
import { recordOf, textOf } from '../../lib/base/json/fields'
import { autonomyPolicyRequiredResult } from '../../lib/security/confirmations'
import type { PageMessage } from '../../lib/security/pages'
import type { AutonomyPolicyScope } from '../../types'

export interface ProjectRequestNeeds {
  isTrustedSender: (message: PageMessage) => boolean
  hasAutonomyPolicyConfirmation: (payload: unknown, scope: AutonomyPolicyScope) => boolean
  safeProjectPathAsync: (path: string) => Promise<string | null>
}

interface Rules<Empty> {
  /** The person must just have agreed to this. */
  scope?: AutonomyPolicyScope
  /** Fields for refusals, too, so that a view needn't ask whether they are there. */
  empty?: Empty
}

export type InProject = ReturnType<typeof createProjectRequest>

export function createProjectRequest(needs: ProjectRequestNeeds) {
  /** Checks the sender, then the confirmation, which can be used once, then the project. */
  return async function inProject<Answer, Empty extends object = object>(
    payload: unknown,
    message: PageMessage,
    { scope, empty }: Rules<Empty>,
    work: (root: string) => Promise<Answer>,
  ) {
    const refused = (error: string) => ({ ...(empty as Empty), ...refuse(error) })
    if (!needs.isTrustedSender(message)) return refused('untrusted sender')
    if (scope && !needs.hasAutonomyPolicyConfirmation(payload, scope))
      return { ...(empty as Empty), ...autonomyPolicyRequiredResult() }
    try {
      const root = await needs.safeProjectPathAsync(textOf(recordOf(payload).projectPath))
      return root ? await work(root) : refused('invalid project')
    } catch (error) {
      return refused(messageOf(error))
    }
  }
}
