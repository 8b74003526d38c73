import type { Bridge } from '../../../bridge/page'
import type { GoogleProduct, Result } from '../../types'

const INTEGRATION: Record<GoogleProduct, string> = {
  gmail: 'gmail',
  calendar: 'google-calendar',
  drive: 'google-drive',
}

/** Opens Google's sign-in for one product in the person's browser. An empty `projectId` means personal use. */
export async function startGoogleProductSignIn(
  bridge: Pick<Bridge, 'googleAccounts' | 'startIntegration'>,
  product: GoogleProduct,
  { businessId, projectId }: { businessId?: string; projectId: string },
): Promise<Result> {
  const first = await bridge.googleAccounts({ action: 'start', products: [product], businessId, projectId })
  // An older backend supports one Google account per person.
  const isOlderBackend = !first.ok && first.unsupported
  const { ok, error } = isOlderBackend
    ? await bridge.startIntegration(INTEGRATION[product], undefined, businessId, projectId)
    : first
  return ok ? { ok } : { ok, error: error || 'Could not start Google sign-in. Try again.' }
}
