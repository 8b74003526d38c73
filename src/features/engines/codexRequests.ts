import type { MainBridge } from '../../../bridge/main'
import type { CodexLane } from '../../lib/engines/codex/codexLane'
import type { CodexReadiness } from '../../lib/engines/codex/codexReadiness'
import { messageOf } from '../../lib/engines/localEngineError'

export interface CodexRequestsNeeds {
  bridge: MainBridge
  codex: Pick<CodexLane, 'answerApproval'> & {
    readiness: Pick<CodexReadiness, 'checkCodexStartupReadinessAsync'>
  }
}

/** What windows ask of Codex beside their turns. */
export function codexRequestsFeature({ bridge, codex }: CodexRequestsNeeds): void {
  bridge.handle('respondCodexApproval', ({ approvalId, decision }, { sender }) =>
    typeof approvalId === 'string' && (decision === 'accept' || decision === 'decline')
      ? codex.answerApproval(approvalId, decision, sender)
      : { ok: false, error: 'Invalid approval response.' },
  )

  bridge.handle('listCodexAccounts', async ({ quick }) => {
    try {
      const options = { quick: quick === true }
      return { ok: true, codex: await codex.readiness.checkCodexStartupReadinessAsync(null, options) }
    } catch (error) {
      return { ok: false, error: messageOf(error) }
    }
  })
}
