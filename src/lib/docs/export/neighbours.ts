import type { AgentAppHandsNeeds, GoogleContext } from '../../engines/localTools/agentAppHands'
import type { Page } from '../../security/pages'

export interface DocExportNeighbours {
  google: Pick<AgentAppHandsNeeds, 'googleSessionGuard'> & {
    googleContextForSender(page: Page, projectId?: string): Promise<GoogleContext>
  }
}
