/** Tells the model which services are connected, and what it may do in each. */

import { MINUTE_MS } from '../../base/durations'
import { type Fields, listOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import type { IntegrationsStatus } from '../../integrations/connections/statusCache'
import { AUTHORITY_LEVELS, type Authority, NUVRO2_CONNECTION_CAPS } from './connectors'

export const STATUS_FRESH_MS = 5 * MINUTE_MS

const CONTRACT_SCHEMA = 'nuvro.connection_capability_contract.v1'

export interface ConnectionFacts {
  integrationStatus?: IntegrationsStatus
  integrationFetchedAt?: number
  connectionCapabilityContract?: unknown
  imessage?: { connected?: boolean }
  canSendLocalWorkspace?: boolean
  now?: number
}

export type ConnectionContext = ReturnType<typeof buildNuvro2ConnectionContext>

export function buildNuvro2ConnectionContext({
  integrationStatus = {},
  integrationFetchedAt = 0,
  connectionCapabilityContract,
  imessage = {},
  canSendLocalWorkspace = false,
  now = Date.now(),
}: ConnectionFacts) {
  const { capabilities, metadata } = capabilitiesFromContract(connectionCapabilityContract)
  const hasMessages = canSendLocalWorkspace && imessage.connected === true
  const connections = [
    ...capabilities.map(({ keys, ...connector }) => ({
      ...connector,
      connected: integrationConnected(integrationStatus, keys),
      local: false,
      source: 'nuvro_integrations_status_cache',
    })),
    {
      id: 'imessage',
      name: 'iMessage',
      connected: hasMessages,
      local: true,
      status: hasMessages ? 'ready' : 'unavailable',
      scopes: ['messages'],
      authority: {
        lookup_contact: 'read_only',
        read_recent: 'read_only',
        prepare_send: 'draft_only',
        send_message: 'approval_required',
      },
      source: 'macos-local',
    },
    {
      id: 'computer.local',
      name: 'This Mac workspace',
      connected: canSendLocalWorkspace,
      local: true,
      status: canSendLocalWorkspace ? 'available' : 'cloud_only',
      scopes: ['computer', 'workspace'],
      authority: { inspect_status: 'read_only', use_local_workspace: 'read_only' },
      source: 'nuvro-local-backend-guard',
    },
  ]
  return {
    schema: 'nuvro.connection_capabilities.v1',
    source: 'nuvro-desktop',
    stale: integrationFetchedAt > 0 && now - integrationFetchedAt > STATUS_FRESH_MS,
    ...metadata,
    connections: connections.map(entry => ({ ...entry, actions: Object.keys(entry.authority) })),
  }
}

/** The first key that says yes or no decides; a record can only say yes. */
export function integrationConnected(status: IntegrationsStatus, keys: readonly string[]): boolean {
  for (const key of keys) {
    const value = status[key]
    if (typeof value === 'boolean') return value
    const { connected, is_connected, status: state } = recordOf(value)
    if (connected === true || is_connected === true || state === 'connected' || state === 'ok') return true
  }
  return false
}

/** A contract replaces the actions of connectors that we know, and adds none. */
function capabilitiesFromContract(contract: unknown) {
  const { schema, connectors } = recordOf(contract)
  const listed = schema === CONTRACT_SCHEMA ? listOf(connectors).map(recordOf) : []
  const granted = new Map(
    listed
      .map(({ id, authority }) => [contractId(id), knownLevels(recordOf(authority))] as const)
      .filter(([, authority]) => Object.keys(authority).length > 0),
  )
  const capabilities = NUVRO2_CONNECTION_CAPS.map(connector => ({
    ...connector,
    authority: granted.get(contractId(connector.id)) ?? connector.authority,
  }))
  const metadata = capabilities.some(({ id }) => granted.has(contractId(id)))
    ? {
        capability_contract_source: 'backend',
        capability_contract_schema: CONTRACT_SCHEMA,
        capability_contract_connectors: listed.length,
      }
    : { capability_contract_source: 'fallback', capability_contract_connectors: capabilities.length }
  return { capabilities, metadata }
}

const contractId = (id: unknown) => trimmedTextOf(id).replaceAll('-', '_')

const knownLevels = (authority: Fields) =>
  Object.fromEntries(
    Object.entries(authority).filter(([, level]) => AUTHORITY_LEVELS.some(known => known === level)),
  ) as Authority
