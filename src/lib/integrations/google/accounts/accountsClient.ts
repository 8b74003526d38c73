import type { GoogleProduct } from '../../../../types'
import { statusOfError } from '../../../backend/apiCallTelemetry'
import type { Fields } from '../../../base/json/fields'
import type { GoogleCall } from '../googleCaller'

const GOOGLE = '/api/integrations/google'

export type GoogleAccountsClient = ReturnType<typeof createGoogleAccountsClient>

/** The backend's routes for Google accounts. Returns answers unchanged. */
export function createGoogleAccountsClient(call: GoogleCall) {
  const account = (id: string) => `${GOOGLE}/accounts/${segment(id)}`
  const business = (id: string) => `/api/business/${segment(id)}/integrations`

  return {
    list: () => call(`${GOOGLE}/accounts`).catch(ifNotFound({ unsupported: true })),

    start: (account_id?: string, products?: GoogleProduct[], next?: string) =>
      call(`${GOOGLE}/start`, {
        method: 'POST',
        body: { account_id: account_id || undefined, products, next },
      }),

    startStatus: (state: string) =>
      call(`${GOOGLE}/start/${segment(state)}`).catch(ifNotFound({ expired: true })),

    defaults: (account_id: string | null, products?: GoogleProduct[]) =>
      call(`${GOOGLE}/defaults`, { method: 'PUT', body: { account_id, products } }),

    rename: (id: string, display_name?: string) =>
      call(account(id), { method: 'PATCH', body: { display_name } }),

    disconnect(id: string, products?: GoogleProduct[]) {
      const only = products ? `?products=${encodeURIComponent(products.join(','))}` : ''
      return call(account(id) + only, { method: 'DELETE' })
    },

    businessStatus: (businessId: string) => call(business(businessId)),

    assignBusiness: (businessId: string, account_id: string | null) =>
      call(`${business(businessId)}/google`, { method: 'PUT', body: { account_id } }),
  }
}

/** Encoding keeps dots, and an empty segment or one of dots would lead to another route. */
function segment(text: string): string {
  if (/^\.{0,2}$/.test(text)) throw new Error('Google accounts request failed.')
  return encodeURIComponent(text)
}

const ifNotFound = (answer: Fields) => (error: unknown) => {
  if (statusOfError(error) !== 404) throw error
  return answer
}
