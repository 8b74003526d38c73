import { expect, test } from 'vitest'
import { failures, page } from '../../../../../test/fakes/backend/answers'
import { connectedClient } from '../../../../../test/fakes/backend/connectedClient'
import type { MainConfig } from '../../../account/configuration'
import { createDeskRequests } from './deskRequests'

async function contactDesk() {
  const { apiJson, backend, token, url } = await connectedClient()
  const config = { backendUrl: url, authToken: token } as MainConfig
  const noted: unknown[] = []
  const requests = createDeskRequests({
    apiJson,
    getConfigPayloadAsync: async () => config,
    noteCrmDeskToday: day => noted.push(day),
  })
  return { requests, backend, config, noted }
}

test.each([
  ['send', { leadId: 'ben@example.com', body: 'Hi', businessId: 'acme/../x' }, 'Pick a workspace first.'],
  ['importLeads', { text: 'a@example.com', businessId: 7 }, 'Pick a workspace first.'],
  ['install', {}, 'Pick a workspace first.'],
  ['send', { leadId: 'ben@example.com', body: ' ' }, 'Missing person or email text.'],
  ['mark', { leadId: 'ben@example.com', action: 'delete' }, 'Unknown desk action.'],
  ['importLeads', { text: 'a'.repeat(500_001) }, expect.stringContaining('too much text')],
] as const)('a wrong %s never reaches the backend (%#)', async (request, payload, error) => {
  const { requests, backend } = await contactDesk()
  expect(await requests[request](payload)).toEqual({ ok: false, error, status: 400 })
  expect(backend.requests).toEqual([])
})

test("a workspace's list is not the person's own, and each day goes to the notices", async () => {
  const { requests, noted } = await contactDesk()
  await requests.install({ businessId: 'acme' })
  await requests.importLeads({ businessId: ' acme ', text: 'Ida <ida@example.com>' })
  expect(await requests.today({ businessId: 'acme' })).toMatchObject({ fresh: [{ name: 'Ida' }] })
  expect(await requests.today(undefined)).toMatchObject({ counts: { fresh: 3 } })
  expect(noted).toHaveLength(2)
})

test('a failure tells its kind by its status', async () => {
  const { requests, backend, config } = await contactDesk()
  backend.next(
    'GET /api/crm/workspaces',
    page('<h1>Log in to the network</h1>'),
    [],
    failures.cut,
    failures.expired,
  )
  for (const status of [502, 502, 0, 401])
    expect(await requests.workspaces()).toMatchObject({ ok: false, status })
  config.authToken = ''
  expect(await requests.workspaces()).toEqual({
    ok: false,
    error: 'Sign in to Nuvro to use your CRM.',
    status: 401,
  })
  expect(backend.requests).toHaveLength(4)
})
