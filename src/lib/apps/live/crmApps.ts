/** Collects the data for a CRM app's screen: from the CRM on this computer, or whether an external one is connected. */
import type { GetConfigPayload } from '../../account/configuration'
import type { ApiJson } from '../../backend/apiJson'
import { recordOf } from '../../base/json/fields'
import type { LocalCrmSnapshot } from '../../integrations/crm/local/crmEngine'
import { crmPromptContext } from '../../integrations/crm/prompts'
import type { AppDataSource } from '../neighbours'
import { buildConnectorExperience } from './connectorScreen'
import { buildLocalCrmExperience, buildLocalCrmFallback } from './localCrmScreen'

const LOCAL_CRM_CONNECTORS = ['agent-crm', 'local-crm', 'nuvro-crm']

export interface CrmAppsNeeds {
  readLocalCrm: (projectPath?: string) => Promise<LocalCrmSnapshot>
  getConfigPayloadAsync: GetConfigPayload
  apiJson: ApiJson
}

export type CrmApps = AppDataSource

export function createCrmApps({ readLocalCrm, getConfigPayloadAsync, apiJson }: CrmAppsNeeds): CrmApps {
  /** False if the status can't be read. */
  async function isConnected(connector: string): Promise<boolean> {
    const { backendUrl, authToken: token } = await getConfigPayloadAsync({ includeCli: false })
    const status =
      token && (await apiJson(backendUrl, '/api/integrations/status', { token }).catch(() => null))
    const reported = recordOf(status)[connector]
    return reported === true || recordOf(reported).connected === true
  }

  return {
    async liveScreen(connector, seed, projectPath) {
      if (!LOCAL_CRM_CONNECTORS.includes(connector)) {
        const connected = await isConnected(connector)
        return {
          ok: true,
          connector,
          connected,
          experience: buildConnectorExperience(connector, connected, seed),
        }
      }
      const snapshot = await readLocalCrm(projectPath)
      const answer = { ok: true, connector, repo: snapshot.repo }
      const experience = snapshot.ok && buildLocalCrmExperience(snapshot, seed)
      if (experience) return { ...answer, experience, connected: true, source: 'local-crm' }
      return {
        ...answer,
        experience: buildLocalCrmFallback(seed),
        connected: false,
        source: 'local-crm-fallback',
        empty: snapshot.ok,
        ...(!snapshot.ok && { error: snapshot.error }),
      }
    },

    async appPromptContext(connector, projectPath) {
      if (!LOCAL_CRM_CONNECTORS.includes(connector)) return ''
      const snapshot = await readLocalCrm(projectPath)
      if (!snapshot.ok) return 'The local CRM could not be read right now.'
      return crmPromptContext(snapshot.contacts, { statuses: snapshot.statuses ?? undefined })
    },
  }
}
