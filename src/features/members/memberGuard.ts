/** What a request about one member passes before any work, in this order: the sender, the project, the slug. */
import { type Refusal, refuse } from '../../lib/base/answers'
import { pathExistsAsync } from '../../lib/base/files/fileProbes'
import { memberLoopSlug } from '../../lib/members/identity'
import { memberProfilePath } from '../../lib/members/memberFiles'
import type { PageMessage } from '../../lib/security/pages'

export interface MemberGuardNeeds {
  isTrustedSender: (message: PageMessage) => boolean
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
}

type Check = (
  request: { projectPath?: unknown; slug?: unknown } | undefined,
  message: PageMessage,
) => Promise<{ ok: true; root: string; slug: string } | Refusal>

export function createMemberGuard({ isTrustedSender, safeProjectPathAsync }: MemberGuardNeeds) {
  const named: Check = async (request, message) => {
    if (!isTrustedSender(message)) return refuse('untrusted sender')
    const root = await safeProjectPathAsync(request?.projectPath)
    if (!root) return refuse('invalid project')
    const slug = memberLoopSlug(request?.slug)
    return slug ? { ok: true, root, slug } : refuse('member slug required')
  }

  /** The member must also exist. */
  const existing: Check = async (request, message) => {
    const member = await named(request, message)
    const isMissing = member.ok && !(await pathExistsAsync(memberProfilePath(member.root, member.slug)))
    return isMissing ? refuse('member not found') : member
  }

  return { named, existing }
}
