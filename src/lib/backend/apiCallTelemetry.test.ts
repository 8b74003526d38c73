import { expect, test } from 'vitest'
import { createApiCallTelemetry, statusOfError } from './apiCallTelemetry'
import { rollupApiCalls } from './rollupApiCalls'
import { scrubApiRoute } from './scrubApiRoute'

test.each([
  ['/api/business/8f3a2c/members', '/api/business/:id/members'],
  ['/api/business/acme/files?path=notes', '/api/business/:id/files'],
  ['/api/business/workspace-picker', '/api/business/workspace-picker'],
  ['https://some.host/api/profile/me#top', '/api/profile/me'],
  ['https://', ':url'],
  ['/api/people/ann%40example.org', '/api/people/:email'],
  ['/api/v3/report', '/api/:id/report'],
  ['/api//feed/', '/api/feed/'],
  ['/api/%E0%A4%A/feed', '/api/:id/feed'],
  ['', '/'],
  [`/api/${'feed/'.repeat(60)}`, `/api/${'feed/'.repeat(39)}`],
])('the log learns the route, not whom it is about: %s', (route, scrubbed) => {
  expect(scrubApiRoute(route)).toBe(scrubbed)
})

test('a call leaves one line, whatever the log and the listener do', () => {
  const lines: unknown[] = []
  let time = 1000
  const telemetry = createApiCallTelemetry({
    now: () => time,
    logTelemetry: (kind, fields) => {
      lines.push({ kind, ...fields })
      throw new Error('disk full')
    },
    onSettled: call => {
      lines.push(call)
      throw new Error('broken listener')
    },
  })
  const finished = telemetry.start('/api/members/7?all=1', 'post')
  time = 1250
  finished(201)
  finished(500)
  telemetry.cachedHit('/api/members')
  expect(lines).toEqual([
    {
      kind: 'api_call',
      route: '/api/members/:id',
      method: 'POST',
      status: 201,
      durationMs: 250,
      cached: false,
    },
    { pathname: '/api/members/7?all=1', method: 'POST', status: 201 },
    { kind: 'api_call', route: '/api/members', method: 'GET', status: 200, durationMs: 0, cached: true },
  ])
})

test.each([
  [{}, 0],
  [{ statusCode: 404 }, 404],
  [{ statusCode: '503' }, 503],
  [{ statusCode: -1 }, 0],
  [undefined, 0],
])('the status of a failure %j is %i', (error, status) => {
  expect(statusOfError(error)).toBe(status)
})

test('the costliest routes come first, without agent runs, older lines and the timings of cached answers', () => {
  const call = (route: string, fields = {}) => ({
    ts: 5,
    kind: 'api_call',
    method: 'GET',
    route,
    status: 200,
    durationMs: 10,
    ...fields,
  })
  const lines = [
    call('/api/feed', { status: 304 }),
    call('/api/profile/me', { durationMs: 100 }),
    call('/api/profile/me', { durationMs: 20, status: 0 }),
    call('/api/profile/me', { durationMs: 0, cached: true, status: 500 }),
    call('/api/profile/me', { ts: 1 }),
    call('/api/feed', { agentRun: true }),
    { ts: 5, kind: 'boot_start' },
  ]
  expect(rollupApiCalls(lines, { sinceTs: 2 })).toEqual([
    {
      method: 'GET',
      route: '/api/profile/me',
      count: 3,
      cached: 1,
      failed: 1,
      timed: 2,
      p50: 20,
      p95: 100,
      totalMs: 120,
    },
    {
      method: 'GET',
      route: '/api/feed',
      count: 1,
      cached: 0,
      failed: 0,
      timed: 1,
      p50: 10,
      p95: 10,
      totalMs: 10,
    },
  ])
})
