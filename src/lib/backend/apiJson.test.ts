import type { ServerResponse } from 'node:http'
import { expect, test } from 'vitest'
import { cut, failures, json, refuse, silence } from '../../../test/fakes/backend/answers'
import { connectedClient } from '../../../test/fakes/backend/connectedClient'
import { signInOf } from '../../../test/fakes/backend/tokens'
import type { ExpiredTokenCure, GoogleSessionGuard } from './apiJson'

test('a call carries the sign-in and its body, and gives the answer or null', async () => {
  const { apiJson, backend, url, token } = await connectedClient()
  const route = '/api/business/acme/invites?notify=1'
  backend.next('POST /api/business/acme/invites', { id: 7 }, response => response.end('fine'))
  const options = {
    method: 'POST',
    token,
    body: { email: 'bö@nuvro.example' },
    headers: { accept: 'x', 'X-Own': '1' },
  }
  expect(await apiJson(url, route, options)).toEqual({ id: 7 })
  expect(await apiJson(`${url}/below`, route, options)).toBe(null)
  expect(backend.requests).toHaveLength(2)
  expect(backend.requests[1]).toMatchObject({
    body: options.body,
    token,
    headers: { accept: 'application/json', 'content-type': 'application/json', 'x-own': '1' },
  })
})

test.each(['//127.0.0.1:1/x', '/\\127.0.0.1:1/x', 'http://127.0.0.1:1/x', 'https://backend.example/x'])(
  'the sign-in never leaves for another host: %s',
  async route => {
    const { apiJson, streamSsePost, url, token } = await connectedClient()
    await expect(apiJson(url, route, { token })).rejects.toThrow('Not a route of the backend')
    await expect(streamSsePost(url, route, { token })).rejects.toThrow('Not a route of the backend')
  },
)

test('a refusal tells status, detail and when to come back', async () => {
  const { apiJson, backend, url, token, lines } = await connectedClient()
  backend.next('GET /api/profile/me', refuse(429, { user_message: 'Slow down.' }, { 'Retry-After': '2' }))
  await expect(apiJson(url, '/api/profile/me', { token })).rejects.toMatchObject({
    message: 'Slow down.',
    statusCode: 429,
    detail: { user_message: 'Slow down.' },
    retryAfter: '2',
    retryAfterMs: 2000,
  })
  expect(lines).toMatchObject([{ route: '/api/profile/me', status: 429 }])
})

test('a call refused for its token is sent once more with the new one, and never a third time', async () => {
  const newToken = signInOf('ann').token
  const nuvroSession = (): ExpiredTokenCure => ({
    retryAfterExpiredToken: (_, __, resend) => resend(newToken),
  })
  const { apiJson, backend, url, token, lines } = await connectedClient({ nuvroSession })

  backend.next('GET /api/profile/me', failures.expired)
  expect(await apiJson(url, '/api/profile/me', { token })).toMatchObject({ id: 'ann' })
  expect(backend.requests.map(request => request.token)).toEqual([token, newToken])
  expect(lines).toMatchObject([{ status: 401 }, { status: 200 }])

  backend.next('GET /api/profile/me', failures.expired, failures.expired)
  await expect(apiJson(url, '/api/profile/me', { token })).rejects.toThrow('Token expired')
  await expect(apiJson(url, '/api/profile/me')).rejects.toThrow('Authentication required')
  expect(backend.requests).toHaveLength(5)
})

test.each([
  [
    'a log-in page',
    (response: ServerResponse) => response.end('\n<!doctype html><form>Log in to the hotel network</form>'),
  ],
  [
    'a redirect to one',
    (response: ServerResponse) => response.writeHead(302, { Location: 'https://login.hotel.example/' }).end(),
  ],
])('%s in place of the backend is a failure', async (_, answer) => {
  const { apiJson, backend, url, token } = await connectedClient()
  backend.next('POST /api/business/acme/invites', answer)
  await expect(apiJson(url, '/api/business/acme/invites', { method: 'POST', token })).rejects.toMatchObject({
    message: expect.stringContaining('The network answered instead of Nuvro.'),
    statusCode: 502,
  })
})

test('an answer too long to be read is a failure, not an empty answer', async () => {
  const { apiJson, backend, url, token, lines } = await connectedClient()
  backend.next('GET /api/profile/me', json({ text: 'x'.repeat(1024 * 1024) }))
  await expect(apiJson(url, '/api/profile/me', { token })).rejects.toThrow('more than can be read')
  expect(lines).toMatchObject([{ status: 200 }])
})

test('a silent, a broken and a cancelled call fail for what they are', async () => {
  const { apiJson, backend, url, token, lines } = await connectedClient()
  const call = (options = {}) => apiJson(url, '/api/profile/me', { token, ...options })

  backend.next('GET /api/profile/me', failures.silent, silence('half an answer'), cut('half an answer'))
  const silent = '/api/profile/me timed out after 100ms'
  await expect(call({ timeoutMs: 100 })).rejects.toThrow(silent)
  await expect(call({ timeoutMs: 100 })).rejects.toThrow(silent)
  await expect(call()).rejects.toMatchObject({ code: 'ECONNRESET' })

  backend.next('GET /api/profile/me', silence('half an answer'))
  await expect(call({ signal: AbortSignal.timeout(100) })).rejects.toMatchObject({ name: 'TimeoutError' })
  expect(lines.map(line => line.status)).toEqual([0, 200, 200, 200])
})

test('a call that finds every connection taken does not wait for ever', async () => {
  const { apiJson, backend, url, HTTP_KEEP_ALIVE_AGENT } = await connectedClient()
  HTTP_KEEP_ALIVE_AGENT.maxSockets = 1
  backend.next('GET /api/health', failures.silent)
  const ended: string[] = []
  const call = (timeoutMs: number, signal?: AbortSignal) =>
    apiJson(url, '/api/health', { timeoutMs, signal }).catch(error => ended.push(error.message))
  const controller = new AbortController()
  const calls = [call(300), call(100), call(5000, controller.signal)]
  controller.abort(new Error('cancelled'))
  await Promise.all(calls)
  expect(ended).toEqual([
    'cancelled',
    '/api/health timed out after 100ms',
    '/api/health timed out after 300ms',
  ])
})

test('Google calls go through the guard of their sign-in, for the business they name', async () => {
  const guarded: string[] = []
  const guard: GoogleSessionGuard = {
    request(_, pathname, options, send) {
      guarded.push(pathname)
      return send(options)
    },
  }
  const { apiJson, apiJsonCached, googleApiJson, backend, url, token } = await connectedClient({
    googleSessionGuard: () => guard,
  })
  backend.next('GET /api/integrations/googlex', {})
  await apiJson(url, '/api/integrations/googlex', { token })
  expect(guarded).toEqual([])

  for (const route of ['/api/integrations/google', '/api/integrations/gmail/messages']) {
    backend.next(`GET ${route}`, failures.expired, { ok: 1 }, { ok: 2 })
    await expect(apiJson(url, `${route}?max=1`, { token })).rejects.toThrow('Token expired')
    const headers = { 'x-business-id': 'forged' }
    expect(await googleApiJson(url, route, { token, headers, businessId: 'acme' })).toEqual({ ok: 1 })
    expect(backend.requests.at(-1)?.headers['x-business-id']).toBe('acme')
    expect(await apiJsonCached(url, route, { token })).toEqual({ ok: 2 })
  }
  expect(guarded).toHaveLength(6)
})
