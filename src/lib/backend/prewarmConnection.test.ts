import { connect } from 'node:net'
import { expect, test, vi } from 'vitest'
import { connectedClient } from '../../../test/fakes/backend/connectedClient'

test('a connection is opened early, once a minute for a backend and a sign-in', async () => {
  let time = 1000
  const { prewarmNuvro2CloudConnection, HTTP_KEEP_ALIVE_AGENT, backend, url, token } = await connectedClient({
    now: () => time,
  })
  // Whatever the host is called, the stand-in answers.
  HTTP_KEEP_ALIVE_AGENT.createConnection = () => connect(Number(new URL(url).port), '127.0.0.1')
  const remote = 'http://backend.example'

  for (const base of [url, '', 'nonsense', 'ftp://backend.example', remote, remote])
    prewarmNuvro2CloudConnection(base)
  prewarmNuvro2CloudConnection(remote, token)
  time += 60_000
  prewarmNuvro2CloudConnection(remote, token)
  await vi.waitFor(() => expect(backend.requests).toHaveLength(3))
  expect(backend.requests.every(request => request.route === 'GET /api/health')).toBe(true)
  expect(backend.requests.filter(request => request.token === token)).toHaveLength(2)
})
