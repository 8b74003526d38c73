import { expect, test } from 'vitest'
import { failures } from '../../../test/fakes/backend/answers'
import { connectedClient } from '../../../test/fakes/backend/connectedClient'
import { DEFAULT_BACKEND_URL } from '../application/settings'
import { createBackendChoice } from './backendChoice'
import { extractBlockText } from './blockText'
import { createModelAvailability } from './modelAvailability'

const [LOCAL, CLOUD] = ['http://localhost:8000', 'https://cloud.example']
const HEALTH = 'GET /api/nuvro2/health'

test.each([
  [{ TARQUEN_NUVRO2_BACKEND_URL: LOCAL }, CLOUD, true, CLOUD, 'cloud_default'],
  [{ TARQUEN_NUVRO2_BACKEND_URL: LOCAL, TESTING: ' Yes ' }, CLOUD, false, LOCAL, 'env_override'],
  [{}, LOCAL, true, DEFAULT_BACKEND_URL, 'cloud_default'],
  [{}, LOCAL, false, DEFAULT_BACKEND_URL, 'configured'],
  [{ TESTING: '1' }, LOCAL, true, LOCAL, 'local_config'],
  [{ TARQUEN_VOICE_SMOKE: '1' }, LOCAL, true, LOCAL, 'local_config'],
  [{ TARQUEN_NUVRO2_AUTO_LOCAL: '1' }, CLOUD, true, CLOUD, 'configured'],
])(
  'with %o and %s, tools %s, a turn goes to %s',
  async (env, configuredBackendUrl, useTools, url, source) => {
    const choice = createBackendChoice({ env, apiJson: async () => ({ ready: true }), logTelemetry() {} })
    expect(await choice.resolveNuvro2BackendUrl({ configuredBackendUrl, useTools })).toEqual({ url, source })
  },
)

test('a backend on this computer is taken while it is ready, and forgiven a failed probe for a minute', async () => {
  const { apiJson, backend, url } = await connectedClient()
  let now = 0
  const env = { TESTING: '1', TARQUEN_NUVRO2_AUTO_LOCAL: '1', TARQUEN_LOCAL_NUVRO2_BACKEND_URL: url }
  const choice = createBackendChoice({ env, apiJson, logTelemetry() {}, now: () => now })
  backend.next(HEALTH, { ready: 'yes' }, { ready: true }, failures.broken, failures.broken, failures.broken)
  for (const [seconds, source, probes] of [
    [0, 'cloud_fallback', 1],
    [0, 'auto_local', 2],
    [15, 'auto_local', 2],
    [40, 'auto_local', 3],
    [70, 'cloud_fallback', 5],
  ] as const) {
    now = seconds * 1000
    const chosen = await choice.resolveNuvro2BackendUrl({ configuredBackendUrl: CLOUD, useTools: true })
    expect([chosen.source, backend.requests.length]).toEqual([source, probes])
  }
})

test('windows share one answer on the served tiers; a failure is not kept', async () => {
  const { apiJson, backend, url: backendUrl } = await connectedClient()
  let authToken = ''
  const ask = createModelAvailability({
    apiJson,
    getConfigPayloadAsync: async () => ({ backendUrl, authToken }) as never,
  })
  expect(await ask()).toEqual({ ok: false, modelIds: null })
  authToken = 'ann'
  backend.next(HEALTH, failures.broken, { ready: true, models: [{ id: 'nuvro:fast' }, {}] }, {})
  expect(await ask()).toEqual({ ok: false, modelIds: null, error: 'Service unavailable' })
  for (const answer of await Promise.all([ask(), ask()])) expect(answer.modelIds).toEqual(['nuvro:fast'])
  authToken = 'bo'
  expect(await ask()).toEqual({ ok: true, modelIds: null, ready: false })
})

test.each([
  [{ final: 'Hello' }, 'Hel', false, 'Hello'],
  [null, ' Hello ', true, 'Hello'],
  [null, 'Hel', false, null],
  [{ final: 'Approve this first.', approval_request: {} }, 'x', true, null],
])('the one-shot answer of %j with %j, completed %s', (receipt, streamed, completed, answer) => {
  expect(extractBlockText(receipt, streamed, { completed })).toBe(answer)
})
