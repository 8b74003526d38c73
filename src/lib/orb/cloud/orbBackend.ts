/** The desktop orb's requests to the backend, and how long each answer is reused. */
import type { OrbCloudWorkspace } from '../../../types'
import type { GetConfigPayload } from '../../account/configuration'
import type { BackendClient } from '../../backend/backendClient'
import { businessRows } from '../../backend/businessRows'
import { type Fields, hasText, recordOf, textOf } from '../../base/json/fields'
import { extractBlockText } from '../../cloudEngine/blockText'

export interface OrbAccount {
  backendUrl: string
  token: string
  /** Empty while nobody is signed in. */
  userId: string
}

export interface OrbBackendNeeds {
  getConfigPayloadAsync: GetConfigPayload
  backend: Pick<BackendClient, 'apiJson' | 'apiJsonCached' | 'workspacePickerJson' | 'streamSsePost'>
}

/** A call for a known account. With a body it is a POST. */
export type CloudRequest = (path: string, body?: Fields) => Promise<unknown>

const REMEMBERED = { ttlMs: 5000 }

export type OrbBackend = ReturnType<typeof createOrbBackend>

export function createOrbBackend({ getConfigPayloadAsync, backend }: OrbBackendNeeds) {
  return {
    async account(fresh = false): Promise<OrbAccount> {
      const { backendUrl, authToken: token } = await getConfigPayloadAsync({ includeCli: false })
      if (!token) return { backendUrl, token: '', userId: '' }
      const asked = [backendUrl, '/api/profile/me', { token, timeoutMs: 10_000 }] as const
      const me = recordOf(
        await (fresh ? backend.apiJson(...asked) : backend.apiJsonCached(...asked, REMEMBERED)),
      )
      return { backendUrl, token, userId: String(me.id || me.user_id || recordOf(me.user).id || '') }
    },

    async workspaces({ backendUrl, token }: OrbAccount, fresh = false): Promise<OrbCloudWorkspace[]> {
      const rows = businessRows(await backend.workspacePickerJson(backendUrl, token, { fresh }))
      if (!rows) throw new Error('Cloud membership could not be verified.')
      return rows.flatMap(({ id, workspace_id, name }) =>
        hasText(id) && hasText(workspace_id)
          ? { businessId: id, workspaceId: workspace_id, name: textOf(name) || id }
          : [],
      )
    },

    requestAs:
      ({ backendUrl, token }: OrbAccount): CloudRequest =>
      (path, body) => {
        const options = { token, timeoutMs: 20_000, ...(body && { method: 'POST', body }) }
        return body || path.startsWith('/api/members')
          ? backend.apiJson(backendUrl, path, options)
          : backend.apiJsonCached(backendUrl, path, options, REMEMBERED)
      },

    async turn({ backendUrl, token }: OrbAccount, body: Fields): Promise<string> {
      const heard = { text: '', completed: false }
      const { receipt } = await backend.streamSsePost(backendUrl, '/api/nuvro2/turn', {
        token,
        body,
        timeoutMs: 90_000,
        onEvent({ type, status, content, delta, text }) {
          heard.completed ||= type === 'receipt' || status === 'complete'
          if (type === 'text_delta') heard.text += textOf(content ?? delta ?? text)
        },
      })
      const answer = extractBlockText(receipt, heard.text, heard)
      const { success, error } = recordOf(receipt)
      if (!answer || success === false) throw new Error(textOf(error) || 'Cloud thinking did not finish.')
      return answer
    },
  }
}
