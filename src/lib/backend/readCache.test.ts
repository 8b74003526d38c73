import { expect, test } from 'vitest'
import { json, type Reply, refuse } from '../../../test/fakes/backend/answers'
import { connectedClient } from '../../../test/fakes/backend/connectedClient'
import { readPrefixesChangedBy } from './staleReads'

const profile = '/api/profile/me'

test('the same read asked twice at once, and again within seconds, is one request', async () => {
  let time = 0
  const { apiJsonCached, backend, url, token, lines } = await connectedClient({ now: () => time })
  const read = (options = {}, cache = {}) => apiJsonCached(url, profile, { token, ...options }, cache)
  backend.next(`GET ${profile}`, null)
  expect(await Promise.all([read(), read({}, { fresh: true })])).toEqual([null, null])
  time = 9_999
  expect(await read()).toBe(null)
  expect(backend.requests).toHaveLength(1)
  expect(lines.map(line => line.cached)).toEqual([false, true, true])

  expect(await read({}, { fresh: true })).toMatchObject({ id: 'ann' })
  await read({ timeoutMs: 5000 })
  time = 20_000
  await read()
  expect(backend.requests).toHaveLength(4)
  // The clock was ahead, and is right again.
  time = 10_000
  await read()
  expect(backend.requests).toHaveLength(5)
})

test('a failed read fails everybody who waits for it, and the next one asks again', async () => {
  const { apiJsonCached, backend, url, token, lines } = await connectedClient()
  const read = () => apiJsonCached(url, profile, { token })
  backend.next(`GET ${profile}`, refuse(503, 'Later'))
  const outcomes = await Promise.allSettled([read(), read()])
  expect(outcomes.map(outcome => outcome.status)).toEqual(['rejected', 'rejected'])
  expect(lines).toMatchObject([{ status: 503 }, { status: 503, cached: true }])
  expect(await read()).toMatchObject({ id: 'ann' })
})

test('who writes and then reads gets the new answer, also when an old read comes in late', async () => {
  const { apiJson, apiJsonCached, workspacePickerJson, backend, url, token } = await connectedClient()
  const route = '/api/business/acme/members'
  const slowly: Reply = response => setTimeout(() => json(['ann', 'ben'])(response), 100)
  backend.next(`GET ${route}`, ['ann'], slowly, ['ann', 'ben', 'cleo'])
  backend.next(`POST ${route}`, refuse(403, 'No'), {}, {})
  const members = () => apiJsonCached(url, route, { token })
  const invite = () => apiJson(url, route, { token, method: 'POST', body: { id: 'ben' } })

  expect(await members()).toEqual(['ann'])
  await workspacePickerJson(url, token)
  await expect(invite()).rejects.toThrow('No')
  expect(await members()).toEqual(['ann'])
  await invite()
  const late = members()
  await invite()
  expect(await members()).toEqual(['ann', 'ben', 'cleo'])
  expect(await late).toEqual(['ann', 'ben'])
  expect(await members()).toEqual(['ann', 'ben', 'cleo'])
  await workspacePickerJson(url, token)
  expect(backend.requests.filter(({ route }) => route.endsWith('workspace-picker'))).toHaveLength(2)
})

test('nobody gets an answer meant for somebody else', async () => {
  const { apiJsonCached, noteSignedInAccount, backend, url, token } = await connectedClient()
  const signedIn = (userId: string, authToken: string) => {
    noteSignedInAccount({ backendUrl: url, userId, authToken })
    return apiJsonCached(url, profile, { token })
  }
  await signedIn('ann', token)
  await signedIn('ann', 'renewed')
  expect(backend.requests).toHaveLength(1)
  await signedIn('ben', token)
  await signedIn('', '')
  expect(backend.requests).toHaveLength(3)
})

test('the oldest of too many answers goes', async () => {
  const { apiJsonCached, backend, url, token } = await connectedClient()
  const read = (page: number) => apiJsonCached(url, `${profile}?page=${page}`, { token })
  for (let page = 0; page <= 50; page++) await read(page)
  await read(1)
  expect(backend.requests).toHaveLength(51)
  await read(0)
  expect(backend.requests).toHaveLength(52)
})

const business = ['/api/business/', '/api/business/workspace-picker', '/api/members']

test.each([
  ['GET', '/api/members', []],
  ['patch', '/api/members/7/?x=1', ['/api/members']],
  ['POST', '/api/business', business],
  ['POST', '/api/business/workspace-picker/order', []],
  ['DELETE', '/api/business/acme', business],
  ['POST', '/api/business/acme/invites/9/accept', business],
  ['POST', '/api/business/acme/workspaces', business],
  ['POST', '/api/business/acme/workspaces/main/sync', []],
  ['POST', '/api/business/acme/chat', []],
])('%s %s makes these reads stale: %j', (method, route, prefixes) => {
  expect(readPrefixesChangedBy(method, route)).toEqual(prefixes)
})
