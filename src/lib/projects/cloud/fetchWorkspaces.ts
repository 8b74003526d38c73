/** The cloud computers that a person can work on: their own, and those of their businesses. */
import type { CloudWorkspace } from '../../../types'
import { computerReady, normalizeComputerStatus } from '../../account/computerStatus'
import type { BackendClient } from '../../backend/backendClient'
import { businessRows } from '../../backend/businessRows'
import { messageOf } from '../../base/errors'
import { type Fields, finiteNumber, firstText, hasText, recordOf, textOf } from '../../base/json/fields'
import { pluralize } from '../../base/text/pluralize'

const NOT_LOADED = 'Could not load cloud workspaces'

export interface WorkspaceSourcesNeeds {
  backend: Pick<BackendClient, 'apiJson' | 'apiJsonCached' | 'workspacePickerJson'>
  /** Asked for the businesses when the person's backend doesn't answer. */
  fallbackPickerUrl: string
}

export function createWorkspaceSources({ backend, fallbackPickerUrl }: WorkspaceSourcesNeeds) {
  const { apiJson, apiJsonCached, workspacePickerJson } = backend

  function askPicker(backendUrl: string, token: string): Promise<unknown> {
    const ask = (url: string) => workspacePickerJson(url, token, { timeoutMs: 3500 })
    const hasFallback = fallbackPickerUrl && fallbackPickerUrl !== backendUrl
    return hasFallback ? ask(backendUrl).catch(() => ask(fallbackPickerUrl)) : ask(backendUrl)
  }

  /** Soon, and without asking each computer. Fails only when neither source answers. */
  async function fetchCloudWorkspaces(backendUrl: string, token: string): Promise<CloudWorkspace[]> {
    const [personal, picker] = await Promise.allSettled([
      apiJson(backendUrl, '/api/ai-computer/user/status', { token, timeoutMs: 2500 }),
      askPicker(backendUrl, token),
    ])
    if (personal.status === 'rejected' && picker.status === 'rejected')
      throw new Error(messageOf(picker.reason) || messageOf(personal.reason, NOT_LOADED))
    return [
      ...(personal.status === 'fulfilled' ? personalRows(recordOf(personal.value)) : []),
      ...(picker.status === 'fulfilled' ? businessesIn(picker.value).map(businessRow) : []),
    ]
  }

  /** With the state that each computer tells itself. */
  async function fetchBusinessComputers(backendUrl: string, token: string): Promise<CloudWorkspace[]> {
    async function withLiveStatus(business: Fields): Promise<CloudWorkspace> {
      const route = `/api/business/${encodeURIComponent(textOf(business.id))}/ai-computer/status`
      const { status, endpoint, failure } = await apiJson(backendUrl, route, { token, timeoutMs: 8000 }).then(
        answer => ({ ...recordOf(answer), failure: '' }) as Fields,
        (error): Fields => ({ status: business.status, failure: messageOf(error) }),
      )
      return {
        ...businessRow(business),
        ready: computerReady(status),
        status: normalizeComputerStatus(status),
        endpoint: textOf(endpoint) || null,
        detail: textOf(failure) || memberCount(business),
      }
    }
    const answer = await apiJsonCached(
      backendUrl,
      '/api/business/',
      { token, timeoutMs: 10_000 },
      { ttlMs: 30_000 },
    )
    return Promise.all(businessesIn(answer).map(withLiveStatus))
  }

  return { fetchCloudWorkspaces, fetchBusinessComputers }
}

const businessesIn = (answer: unknown): Fields[] =>
  (businessRows(answer) ?? []).filter(({ id }) => hasText(id))

function personalRows({ agent_id, enabled, status, endpoint }: Fields): CloudWorkspace[] {
  const agentId = textOf(agent_id)
  if (!agentId && enabled !== true) return []
  return [
    {
      id: agentId || 'personal',
      name: 'Personal computer',
      type: 'personal',
      ready: computerReady(status),
      status: normalizeComputerStatus(status),
      agentId,
      endpoint: textOf(endpoint) || null,
      detail: agentId ? 'Connected to this Nuvro account.' : 'No personal agent attached.',
    },
  ]
}

const businessRow = (business: Fields): CloudWorkspace => ({
  id: `business:${business.id}`,
  name: firstText(business, ['name', 'slug']) || 'Business computer',
  type: 'business',
  ready: false,
  status: normalizeComputerStatus(firstText(business, ['computer_status', 'status']) || 'connected'),
  agentId: textOf(business.agent_id) || textOf(recordOf(business.agent).id),
  businessId: textOf(business.id),
  workspaceId: textOf(business.workspace_id),
  authMode:
    textOf(business.auth_mode) || textOf(recordOf(business.config).ai_computer_auth_mode) || 'platform',
  endpoint: textOf(business.endpoint) || null,
  detail: firstText(business, ['description', 'role']) || memberCount(business),
})

function memberCount({ member_count }: Fields): string {
  const count = finiteNumber(member_count) ?? 1
  return pluralize(count, 'member')
}
