/** What the cloud engine asks of other areas. */
import type { NuvroTurnReceipt, ReceiptToolEvent } from '../../types'
import type { StreamEvent } from '../backend/sseFrames'
import type { TurnCheckpoint } from '../engines/qv/checkpoints'
import type { GoogleContext } from '../integrations/google/sessionGuard'
import type { Page } from '../security/pages'

/** A tool that the backend asks this computer to run, with all that its turn knows. */
export interface RemoteToolCall {
  /** With `call_id`, `name` and `args`. */
  event: StreamEvent
  workDir: string
  /** The turn's attachments and open document: readable even outside `workDir`. */
  extraReadPaths: string[]
  checkpoint: TurnCheckpoint | null
  /** The turn's own list, to which edits add. */
  diffs: unknown[]
  planMode: boolean
  backendUrl: string
  token: string
  requestId: string
  threadKey: string
  model: string
  userMessage: string
  googleContext: Promise<GoogleContext>
  /** Set off when the turn ends, however it does. */
  stopped: AbortSignal
  /** The result can't reach the backend. Ends the turn. */
  onDeliveryFailure(error: unknown): void
  onToolEvent(event: ReceiptToolEvent): void
}

export interface CloudEngineNeighbours {
  desktopTools: {
    /** Runs the tool and posts its result. Never fails; nobody waits for it. */
    handleNuvro2RemoteToolCall(call: RemoteToolCall): unknown
    mergeDesktopToolEvents(
      receipt: Partial<NuvroTurnReceipt>,
      events: ReceiptToolEvent[],
      diffs?: unknown[],
    ): Partial<NuvroTurnReceipt>
    createTurnCheckpoint(turn: { sessionId: string; turnId: string }): TurnCheckpoint | null
  }
  computerUse: {
    /** What a turn's body says of working with the screen. */
    turnFields(): Promise<{ computer_use?: true; computer_use_setup?: 'needs_permission' | 'off' }>
  }
  /** Never fails. */
  google: { googleContextForSender(page: Page, projectId?: string): Promise<GoogleContext> }
  messages: { buildFastLocalIMessageStatus(): { connected: boolean } }
  businesses: { fetchCloudWorkspaces(): Promise<readonly { businessId?: string; authMode?: string }[]> }
}
