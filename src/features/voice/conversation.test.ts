import { createHash } from 'node:crypto'
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { cut, json, refuse } from '../../../test/fakes/backend/answers'
import { connectedClient } from '../../../test/fakes/backend/connectedClient'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { verifyVoiceTelemetryChain } from '../../lib/voice/telemetry/voiceLog'
import { conversationFeature } from './conversation'

async function voiceAtWork() {
  const { backend, url, apiJson } = await connectedClient()
  const { bridge, tarquen } = fakeBridge()
  const logFile = join(temporaryFolder(), 'data/voice.jsonl')
  const logTelemetry = vi.fn()
  const account = vi.fn(async () => ({ backendUrl: url, authToken: 'secret' }))
  conversationFeature({
    bridge,
    apiJson,
    logFile,
    logTelemetry,
    mainAccountForRequest: account,
    getConfigPayloadAsync: account,
  })
  return { backend, url, tarquen, logFile, logTelemetry, account }
}

const LIVE = 'POST /api/live/session'
const offer = { sdp: 'v=0\r\n', session: { model: 'gpt-live-1' } }

test('an offer goes out with the token, and only the id and the answer come back', async () => {
  const { backend, url, tarquen, account } = await voiceAtWork()
  account.mockResolvedValue({ backendUrl: `${url}/api/`, authToken: 'secret' })
  const moved = json({}, 307, { Location: '/elsewhere' })
  backend.next(
    LIVE,
    { id: 'a', key: 'x', transport: { sdp: 'answer', key: 'y' } },
    refuse(402, ''),
    moved,
    cut(),
  )
  expect(await tarquen.createVoiceSession(offer)).toBe('{"id":"a","transport":{"sdp":"answer"}}')
  expect(backend.requests).toMatchObject([
    { token: 'secret', body: { sdp: offer.sdp, session: '{"model":"gpt-live-1"}' } },
  ])
  for (const failure of ['Voice session failed (HTTP 402).', 'HTTP 307', 'Failed to establish'])
    await expect(tarquen.createVoiceSession(offer)).rejects.toThrow(failure)

  const padding = 'x'.repeat(262_145)
  account.mockRejectedValueOnce(new Error('Sign in to Nuvro to continue.'))
  for (const [change, refusal] of [
    [{ sdp: ' ' }, 'Sign in'],
    [{ sdp: ' ' }, 'Invalid voice session.'],
    [{ sdp: padding }, 'Invalid voice session.'],
    [{ session: { model: 'gpt-live-2', padding } }, 'Invalid voice model.'],
    [{ session: { model: 'gpt-realtime', padding } }, 'Voice session is too large.'],
  ] as const)
    await expect(tarquen.createVoiceSession({ ...offer, ...change })).rejects.toThrow(refusal)
  expect(backend.requests).toHaveLength(4)
})

test('open sessions are counted from a minute before the start, and usage adds earlier charges once', async () => {
  const { backend, tarquen } = await voiceAtWork()
  const at = (seconds: number) => new Date(seconds * 1000).toISOString()
  const recent = [
    { status: 'closing', createdAt: at(41) },
    { status: 'active', createdAt: at(39) },
    { status: 'creating', createdAt: '' },
    { status: 'settled', createdAt: at(100) },
  ]
  const live = { sessions: 4, credits: 10, recent }
  backend.next('GET /api/live/usage', live, refuse(500, ''), live, refuse(500, ''))
  expect(await tarquen.checkVoiceFinalization({ sinceMs: 100_000 })).toEqual({ ok: true, open: 2 })
  expect(await tarquen.checkVoiceFinalization({})).toEqual({ ok: false })

  const charge = { type: 'usage', amount: -5, description: 'Realtime Voice session', created_at: at(200) }
  const history = [
    charge,
    { type: 'refund', amount: 2, metadata: { source: 'realtime_voice_session' } },
    { ...charge, metadata: { billing_mode: 'live_reserve' } },
    { ...charge, description: 'Chat' },
  ]
  backend.next('GET /api/credits/history', history, history)
  expect(await tarquen.getVoiceCreditUsage()).toMatchObject({
    ok: true,
    sessions: 5,
    credits: 13,
    latestAt: at(200),
  })
  expect(await tarquen.getVoiceCreditUsage()).toMatchObject({
    ok: false,
    credits: 3,
    error: expect.stringContaining('GPT Live'),
  })
})

test('the log is cleaned and chained, also over a torn line, and shows a changed past', async () => {
  const { tarquen, logFile, logTelemetry } = await voiceAtWork()
  const calm = { kind: '!', severity: 'WARN', message: 'a\n\tb'.repeat(200), durationMs: 0, ts: 1e20 }
  await Promise.all([{ kind: 'mic / denied!' }, calm as never].map(event => tarquen.logVoiceTelemetry(event)))
  const [first = '', second = ''] = readFileSync(logFile, 'utf8').split('\n')
  expect(JSON.parse(first)).toMatchObject({ kind: 'mic_denied', severity: 'error', prev_hash: null })
  expect(JSON.parse(second)).toMatchObject({
    kind: 'voice_event',
    severity: 'warn',
    message: 'a b'.repeat(120),
    durationMs: 0,
    prev_hash: createHash('sha256').update(first).digest('hex'),
  })
  expect(logTelemetry.mock.calls.map(([kind]) => kind)).toEqual(['voice_error', 'voice_telemetry'])
  const whole = await verifyVoiceTelemetryChain(logFile)
  expect(whole).toMatchObject({ ok: true, chained: 2 })

  appendFileSync(logFile, '{"torn')
  await tarquen.logVoiceTelemetry({ kind: 'late', code: 'lost' })
  expect(await verifyVoiceTelemetryChain(logFile, whole)).toMatchObject({
    brokenAt: 3,
    chained: 3,
    anchor: { status: 'retained' },
  })
  expect(await tarquen.getVoiceTelemetrySummary({ last: 3 })).toMatchObject({
    total: 2,
    byCode: { lost: 1 },
    recentErrors: [{ kind: 'late', line: 4 }],
  })
  writeFileSync(logFile, `${second}\n`)
  expect(await verifyVoiceTelemetryChain(logFile, whole)).toMatchObject({
    ok: false,
    orphaned: true,
    anchor: { status: 'rebuilt' },
  })
})
