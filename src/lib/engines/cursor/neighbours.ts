/** What the Cursor lane asks of other areas. */
import type { Result } from '../../../types'
import type { BriefEvent } from '../../integrations/calendar/calendarAnswers'
import type { GoogleContext } from '../../integrations/google/sessionGuard'
import type { Page } from '../../security/pages'

export interface CursorNeighbours {
  google: {
    /** Never fails. */
    googleContextForSender(page: Page, projectId?: string): Promise<GoogleContext>
    /** For the signed-in account, without a business. */
    currentGoogleContext(): Promise<GoogleContext>
    googleSessionGuard: {
      /** Refuses when another account is signed in than the context's, before the work or after it. */
      run<Answer extends Result>(
        context: GoogleContext,
        work: () => Promise<Answer>,
        options: { allowAnonymous: true },
      ): Promise<Answer | { ok: false; error: string }>
      /** Names the session under which the calling work runs. */
      contextKey(): string
    }
    /** The next week as it was cached within the last quarter of an hour. */
    readFreshCursorCalendarCache(): Promise<{ events: BriefEvent[]; total: number; loaded: boolean }>
  }
  businesses: {
    fetchCloudWorkspaces(): Promise<
      readonly { businessId?: string; workspaceId?: string; authMode?: string }[]
    >
  }
}
