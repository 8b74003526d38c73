import { succeeds } from '../../../base/async/outcomes'
import { recordOf, textOf } from '../../../base/json/fields'
import type { AcpClient } from '../acpClient'
import { type AcpSession, type ConfirmedModel, setSessionMode } from '../acpSession'
import type { Measure } from '../phases'

/**
 * In the mode `auto` edits and safe commands go ahead, and the rest asks. Never fails: what the agent refuses stays as
 * the agent has it.
 */
export async function configureAntigravityAcpSession(
  client: Pick<AcpClient, 'request'>,
  { id: sessionId, result }: AcpSession,
  { model, measure }: { model: string | null; measure: Measure },
): Promise<ConfirmedModel> {
  await setSessionMode(client, sessionId, 'auto', measure)
  let confirmed = textOf(recordOf(result.models).currentModelId) || null
  if (model && model !== confirmed) {
    const setModel = () => client.request('session/set_model', { sessionId, modelId: model })
    if (await succeeds(measure('set_model', setModel))) confirmed = model
  }
  return { confirmedModel: confirmed, confirmedModelValue: confirmed }
}
