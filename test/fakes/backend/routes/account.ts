import { page, refuse } from '../answers'
import type { Routes } from '../routing'
import { type Person, readToken, signInOf } from '../tokens'

export const openRoutes: Routes = {
  'GET /auth/cli': ({ query }) => signInPage(query.get('state') ?? ''),
  'POST /api/auth/cli/exchange': ({ body }) => exchange(body),
  'POST /api/auth/refresh': ({ body }) => renew(body),
}

export const routes: Routes = {
  'GET /api/profile/me': ({ person }) => profile(person),
  'GET /api/identity/me': ({ person }) => identity(person),
  'GET /api/credits/balance': () => ({ balance: 120, lifetime_spent: 30, balance_usd: 1.2 }),
  'GET /api/agent/my-agents': () => ({ my_agents: [{ id: 'agent-1', status: 'active' }] }),
}

const profile = (person: Person) => ({
  ...person,
  role: 'member',
  credits: 120,
  metadata: { onboarding_completed: true },
  updated_at: '2025-01-31T09:00:00Z',
})

const identity = ({ id, name }: Person) => ({
  id,
  username: id,
  display_name: name,
  is_public: false,
  created_at: '2025-01-01T09:00:00Z',
})

/** The code that the sign-in page shows for a sign-in with this state. */
export const signInCode = (state: string) => `code-${state}`

function signInPage(state: string) {
  if (!/^[\w-]{43}$/.test(state)) return refuse(400, 'This page opens from the application.')
  const code = signInCode(state)
  return page(`<!doctype html><title>Sign in</title>
    <p><a href="nuvro://auth?code=${code}&state=${state}">Open Nuvro</a></p><p>Or paste this code: <code>${code}</code></p>`)
}

const exchange = ({ code, state }: Record<string, unknown>) =>
  code === signInCode(String(state)) ? signInOf() : refuse(400, 'This sign-in code is not valid.')

function renew({ refresh_token, ...more }: Record<string, unknown>) {
  const owner = readToken(refresh_token, 'refresh')
  // With further fields the real backend takes it for another request, and refuses it.
  if (!owner || owner.expired || Object.keys(more).length > 0) return refuse(401, 'Sign in again.')
  const renewed = signInOf(owner.person.id)
  return { access_token: renewed.token, refresh_token: renewed.refresh_token }
}
