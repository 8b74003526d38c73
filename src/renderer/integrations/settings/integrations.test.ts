import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GoogleAccountsResult } from '../../../types'
import { startGoogleProductSignIn } from '../startGoogleProductSignIn'
import { createGoogleAccounts } from './googleAccounts'
import { createIntegrations } from './integrations'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const scope = { businessId: 'b1', projectId: 'p1' }
const fine = async () => ({ ok: true })

test('a stale status confirms only what is on this computer, and the wait for the rest ends', async () => {
  const { state, connectIntegration } = createIntegrations(
    {
      getIntegrationStatus: async () => ({
        ok: true,
        stale: true,
        cachedAt: Date.now(),
        status: { gmail: true, imessage: true },
      }),
      getGmailAccounts: () => Promise.reject(new Error('down')),
      startIntegration: fine,
      disconnectIntegration: fine,
      openIMessagePermissions: fine,
      triggerIMessagePermission: fine,
    },
    scope,
  )
  await connectIntegration('gmail')
  await connectIntegration('imessage')
  expect(state.getState()).toMatchObject({
    connecting: ['gmail'],
    notice: 'Showing connection status last confirmed just now. Refresh to retry.',
  })
  await vi.runAllTimersAsync()
  expect(state.getState()).toMatchObject({
    connecting: [],
    notice: expect.stringContaining('did not finish in time'),
  })
})

function google(answers: Record<string, GoogleAccountsResult>) {
  const googleAccounts = vi.fn(
    async ({ action }: { action: string }) => answers[action] ?? { ok: true, state: 's1' },
  )
  return { ...createGoogleAccounts({ googleAccounts }, scope, () => {}), googleAccounts }
}

test.each<[Partial<GoogleAccountsResult>, string]>([
  [
    { status: 'connected', products: ['gmail'], missing: ['drive'], email: 'a@b.example' },
    'Connected Gmail for a@b.example. Google did not grant Drive.',
  ],
  [
    {
      status: 'error',
      error: 'access_denied',
      account_id: 'work',
      products: [],
      failed: ['business', 'gmail'],
    },
    'Google sign-in was denied for work. No products remained connected for work. The business, Gmail step did not finish. The business Google account is not connected. Try again.',
  ],
  [
    { expired: true, cleanup_incomplete: true },
    'This sign-in expired. Connections could not be checked. Some cleanup could not be confirmed. The business Google account is not connected. Try again.',
  ],
  [{ status: 'pending' }, 'Sign-in is still pending. Return here after finishing in your browser.'],
])('a Google sign-in that comes to %j', async (outcome, notice) => {
  const { state, startGoogleSignIn } = google({
    startStatus: { ok: true, ...outcome },
    businessStatus: { ok: true, google: { connected: false } },
  })
  await startGoogleSignIn('work')
  await vi.runAllTimersAsync()
  expect(state.getState()).toMatchObject({ notice, isWorking: false })
})

test('a bad name sends nothing, the list confirms a sign-in, and a closed panel asks no more', async () => {
  const list: GoogleAccountsResult = {
    ok: true,
    accounts: [{ account_id: 'work', email: '', display_name: '', products: { gmail: { connected: true } } }],
  }
  const { state, startGoogleSignIn, reload, close, googleAccounts } = google({ list })
  await startGoogleSignIn('Work')
  expect(googleAccounts).not.toHaveBeenCalled()
  await startGoogleSignIn('work', ['gmail'])
  await reload()
  expect(state.getState()).toMatchObject({ kind: 'connected', notice: 'Connected Gmail for work.' })
  await startGoogleSignIn('home')
  close()
  expect(vi.getTimerCount()).toBe(0)
})

test('an older backend is asked in its own way', async () => {
  const startIntegration = vi.fn(fine)
  const bridge = { googleAccounts: async () => ({ ok: false, unsupported: true }), startIntegration }
  expect(await startGoogleProductSignIn(bridge, 'drive', scope)).toEqual({ ok: true })
  expect(startIntegration).toHaveBeenCalledWith('google-drive', undefined, 'b1', 'p1')
})
