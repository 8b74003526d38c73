import { expect, test } from 'vitest'
import { classifyAgentFailure, compactAgentErrorReason, rateLimitResetSeconds } from './failureClasses'
import { activeProviderWall, providerWallFor } from './providerWall'

test.each([
  ['devin', 'starting\nConnection error, and a rate limit', 'devin_transport_outage', null],
  ['devin', 'Connection error.', null, null],
  ['claude', 'Connection error', null, null],
  ['codex', 'Failed to refresh available models: Connection failed', 'codex_transport_outage', null],
  ['devin', 'workspace routing discovery failed', null, null],
  ['grok', 'Rate-limited. Resets in ~2 minutes', 'rate_limit', 120],
  ['codex', 'ratelimit, reset in about 30 seconds', 'rate_limit', 30],
  ['codex', 'rate_limit, resets in 5 min', 'rate_limit', null],
])('%s fails with %j', (engine, text, failureClass, seconds) => {
  expect([classifyAgentFailure(engine, text), rateLimitResetSeconds(text)]).toEqual([failureClass, seconds])
})

test.each([
  ['first\nERROR  no   luck\n2026-01-02T10:00:00Z INFO bye\nDEBUG net: closed\n', 'ERROR no luck'],
  ['INFO a: one\nTRACE b: two', 'TRACE b: two'],
  ['x'.repeat(1000), 'x'.repeat(240)],
  [null, ''],
])('the reason of a failure is its last telling line (%#)', (error, reason) => {
  expect(compactAgentErrorReason(error)).toBe(reason)
})

const iso = (time: string) => `2026-01-02T${time}:00.000Z`
const at = (time: string) => Date.parse(iso(time))
const failed = (time: string, error: string, engine = 'codex') => ({
  status: 'failed',
  finished_at: iso(time),
  agent: { engine, error, finished_at: iso(time) },
})

test('a wall is handed from tick to tick until its reset, and the next wall defers again', () => {
  const first = failed('10:00', 'rate limit, resets in 30 minutes')
  const wall = activeProviderWall(first, at('10:10'))
  expect(wall).toEqual({
    class: 'rate_limit',
    first_seen: iso('10:00'),
    until: iso('10:30'),
    resets_in_seconds: 1200,
    streak: 1,
  })

  const deferred = { ...first, status: 'deferred', finished_at: iso('10:10'), provider_wall: wall }
  expect(activeProviderWall(deferred, at('10:20'))).toEqual({ ...wall, resets_in_seconds: 600, streak: 2 })
  expect(providerWallFor('claude', deferred, at('10:20'))).toBeNull()
  expect(activeProviderWall(deferred, at('10:30'))).toBeNull()

  const again = { ...deferred, ...failed('10:31', 'rate limit, resets in 5 min') }
  expect(providerWallFor('codex', again, at('10:32'))).toMatchObject({ until: iso('10:36'), streak: 1 })
})

test('an outage without a reset defers one tick', () => {
  const outage = failed('10:00', 'Connection error', 'devin')
  const wall = activeProviderWall(outage, at('10:10'))
  expect(wall).toMatchObject({ class: 'devin_transport_outage', until: iso('10:10'), resets_in_seconds: 0 })
  expect(activeProviderWall({ ...outage, status: 'deferred', provider_wall: wall }, at('10:11'))).toBeNull()
})

const long = failed('08:00', 'rate limit, resets in 900 minutes')
test.each([
  ['a reset far away, for four hours', long, '11:00', '12:00'],
  ['and no longer', long, '12:00', null],
  [
    'the seconds that the lane read',
    { status: 'rate_limited', finished_at: iso('08:00'), agent: { rate_limit_resets_in_seconds: 120 } },
    '08:01',
    '08:02',
  ],
  ['a run that went well and spoke of limits', { ...long, status: 'operated' }, '08:01', null],
  [
    'an old failure under a failed wake',
    { ...failed('08:00', 'rate limit, resets in 5 min'), finished_at: iso('09:00') },
    '09:01',
    null,
  ],
])('what defers: %s', (_, receipt, now, until) => {
  expect(activeProviderWall(receipt, at(now))?.until ?? null).toBe(until && iso(until))
})
