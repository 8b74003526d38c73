import { type Refusal, refuse } from '../../lib/base/answers'
import type { GoogleProjectContext } from '../../lib/integrations/google/projectContext'
import type { GoogleSessionGuard, GuardOptions } from '../../lib/integrations/google/sessionGuard'
import type { PageMessage } from '../../lib/security/pages'
import type { Result } from '../../types'

export interface GoogleRequestsNeeds {
  isTrustedSender: (message: PageMessage) => boolean
  googleProjectContext: Pick<GoogleProjectContext, 'capture'>
  googleSessionGuard: Pick<GoogleSessionGuard, 'run'>
}

export type GoogleScoped = ReturnType<typeof createGoogleScope>

/**
 * Makes the handler of a request that uses Google. The work runs inside the session guard and gets the business of the
 * window's project, whatever the page has named.
 *
 *     bridge.handle('inboxSend', googleScoped(runInboxSend, { isWrite: true }))
 */
export function createGoogleScope(needs: GoogleRequestsNeeds) {
  const { isTrustedSender, googleProjectContext, googleSessionGuard } = needs

  return <Request, Answer extends Result>(
    work: (request: Request & { businessId: string }) => Promise<Answer>,
    options?: GuardOptions,
  ) =>
    async (
      payload: (NoInfer<Request> & { projectId?: string }) | undefined,
      message: PageMessage,
    ): Promise<Answer | Refusal> => {
      if (!isTrustedSender(message)) return refuse('untrusted sender')
      const context = await googleProjectContext.capture(message.sender.id, payload?.projectId)
      if (!context.ok) return context as Refusal
      const request = { ...(payload as Request), businessId: context.businessId ?? '' }
      return googleSessionGuard.run(context, () => work(request), options)
    }
}
