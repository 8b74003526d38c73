/** The contact desk is at the backend. This checks a window's requests, passes them on, and stores nothing. */
import type {
  CrmDeskResult,
  CrmDeskSendResult,
  CrmDeskToday,
  CrmFailure,
  CrmImportResult,
  CrmInstallResult,
  CrmWorkspacesResult,
} from '../../../../types'
import type { GetConfigPayload } from '../../../account/configuration'
import type { ApiJson } from '../../../backend/apiJson'
import { BackendError } from '../../../backend/backendError'
import { messageOf } from '../../../base/errors'
import { type Fields, hasText, oneOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { CRM_IMPORT_MAX_CHARS } from './importLimit'

const CRM_BUSINESS_ID = /^[A-Za-z0-9-]{1,64}$/
const CRM_SIGN_IN = 'Sign in to Nuvro to use your CRM.'
const CRM_UNREADABLE = 'Nuvro sent back an answer this app could not read. Try again.'
const NO_WORKSPACE = 'Pick a workspace first.'
const LARGEST_ANSWER = 16 * 1024 * 1024

export interface DeskRequestsNeeds {
  getConfigPayloadAsync: GetConfigPayload
  apiJson: ApiJson
  noteCrmDeskToday: (day: CrmDeskToday) => unknown
}

export type DeskRequests = ReturnType<typeof createDeskRequests>

export function createDeskRequests({ getConfigPayloadAsync, apiJson, noteCrmDeskToday }: DeskRequestsNeeds) {
  /** A POST if there is a body, else a GET. */
  async function crmDeskCall<Answer>(route: string, body?: Fields, timeoutMs = 20_000) {
    try {
      const { backendUrl, authToken: token } = await getConfigPayloadAsync({ includeCli: false })
      if (!token) return failure(CRM_SIGN_IN, 401)
      const options = { method: body ? 'POST' : 'GET', body, token, timeoutMs, maxBytes: LARGEST_ANSWER }
      const answer = await apiJson(backendUrl, `/api/crm${route}`, options)
      // A network's login page must not look like an empty desk.
      return isRecord(answer) ? (answer as Answer) : failure(CRM_UNREADABLE, 502)
    } catch (error) {
      const status = (error instanceof BackendError && error.statusCode) || 0
      return failure(
        status === 401 ? CRM_SIGN_IN : messageOf(error, 'Could not reach Nuvro. Try again.'),
        status,
      )
    }
  }

  return {
    workspaces: () => crmDeskCall<CrmWorkspacesResult>('/workspaces'),

    install: onList<CrmInstallResult>((_, list) =>
      list.business_id ? crmDeskCall('/install', list) : failure(NO_WORKSPACE),
    ),

    today: onList<CrmDeskToday>(async (_, list) => {
      const tz = Intl.DateTimeFormat().resolvedOptions().timeZone || 'America/Los_Angeles'
      const day = await crmDeskCall<CrmDeskToday>(`/desk?${new URLSearchParams({ tz, ...list })}`)
      void noteCrmDeskToday(day)
      return day
    }),

    send: onList<CrmDeskSendResult>(({ leadId, body, subject, kind }, list) => {
      if (!hasText(leadId) || !hasText(body)) return failure('Missing person or email text.')
      const email = { body, ...(hasText(subject) && { subject }), kind: kind === 'followup' ? kind : 'first' }
      return crmDeskCall('/desk/send', { lead_id: leadId.trim(), ...email, ...list }, 45_000)
    }),

    mark: onList<CrmDeskResult>(({ leadId, action, draft }, list) => {
      if (!hasText(leadId) || !oneOf(['skip', 'unskip', 'handled', 'draft'], action))
        return failure('Unknown desk action.')
      const text = action === 'draft' &&
        isRecord(draft) && { subject: textOf(draft.subject), body: textOf(draft.body) }
      return crmDeskCall('/desk/mark', {
        lead_id: leadId.trim(),
        action,
        ...(text && { draft: text }),
        ...list,
      })
    }),

    checkReplies: onList<unknown>((_, list) => crmDeskCall('/desk/check-replies', list, 90_000)),

    importLeads: onList<CrmImportResult>(({ text }, list) => {
      if (!hasText(text)) return failure('Paste at least one email first.')
      if (text.length > CRM_IMPORT_MAX_CHARS)
        return failure('That is too much text for one go. Split the list and add it in parts.')
      return crmDeskCall('/desk/import', { ...list, text }, 60_000)
    }),
  }
}

/** No workspace means the person's own list, so an invalid id is refused: ignoring it would change the wrong list. */
const onList =
  <Answer>(
    work: (payload: Fields, list: { business_id?: string }) => Promise<Answer> | Required<CrmFailure>,
  ) =>
  async (payload: unknown) => {
    const fields = recordOf(payload)
    if ((fields.businessId ?? '') === '') return work(fields, {})
    const business_id = trimmedTextOf(fields.businessId)
    return CRM_BUSINESS_ID.test(business_id) ? work(fields, { business_id }) : failure(NO_WORKSPACE)
  }

const failure = (error: string, status = 400): Required<CrmFailure> => ({ ok: false, error, status })
