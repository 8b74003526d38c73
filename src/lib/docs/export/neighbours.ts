import type { AgentAppHandsNeeds } from '../../engines/localTools/agentAppHands'
import type { GoogleContext } from '../../integrations/google/sessionGuard'
import type { Page } from '../../security/pages'

export interface DocExportNeighbours {
  google: Pick<AgentAppHandsNeeds, 'googleSessionGuard'> & {
    googleContextForSender(page: Page, projectId?: string): Promise<GoogleContext>
  }
}
