import * as z from 'zod/mini'
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, checkPayload } from '../../lib/base/answers'
import type { CodexLane } from '../../lib/engines/codex/codexLane'

export interface CodexRequestsNeeds {
  bridge: MainBridge
  codex: Pick<CodexLane, 'answerApproval' | 'repeatApprovals'>
}

const ApprovalResponse = z.object({ approvalId: z.string(), decision: z.enum(['accept', 'decline']) })

/** What windows ask of Codex beside their turns. */
export function codexRequestsFeature({ bridge, codex }: CodexRequestsNeeds): void {
  bridge.handle('respondCodexApproval', (payload, { sender }) =>
    answerOrRefuse(() => {
      const { approvalId, decision } = checkPayload(ApprovalResponse, payload, 'Invalid approval response.')
      return codex.answerApproval(approvalId, decision, sender)
    }),
  )
  bridge.handle('repeatCodexApprovals', (_, { sender }) => codex.repeatApprovals(sender))
}
