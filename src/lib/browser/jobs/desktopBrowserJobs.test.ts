import { expect, onTestFinished, test, vi } from 'vitest'
import { createDesktopBrowserJobs } from './desktopBrowserJobs'

type Answer = Response | ((signal: AbortSignal) => Response | Promise<Response>)

const status = (status: number) => new Response(null, { status })
const call = (name: string, fields = {}, init?: ResponseInit) =>
  Response.json({ id: name, job_id: 'a', name, ...fields }, init)
const held = (signal: AbortSignal) =>
  new Promise<never>((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/** After the planned answers, polls never end and all other requests succeed. */
function started(planned: Record<string, Answer[]>, baseUrl = 'https://cloud.example/v2') {
  vi.useFakeTimers({ now: 0, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const requests: { route: string; at: number; body: Record<string, unknown> }[] = []
  const ui = { show: vi.fn(), hide: vi.fn(), isBusy: () => false }
  const log = vi.fn()
  const jobs = createDesktopBrowserJobs({
    async fetch(url, { body, signal } = {}) {
      const route = new URL(String(url)).pathname.replace('/v2/api/desktop/browser/', '')
      requests.push({ route, at: Date.now(), body: JSON.parse(String(body ?? '{}')) })
      const answer = planned[route]?.shift() ?? (route === 'next' ? held : status(200))
      return typeof answer === 'function' ? answer(signal!) : answer
    },
    getAuth: async () => ({ baseUrl, token: 'token' }),
    getDesktopId: async () => 'mac-1',
    version: '1',
    browser: {
      call: async () => ({ ok: true, text: 'The page' }),
      describe: () => new Promise(() => {}),
      currentUrl: () => '',
      takeBlockedNavigation: () => null,
      clear: async () => {},
    },
    ui,
    log,
    onState: () => {},
  })
  jobs.start()
  const sent = (route: string) => requests.filter(request => request.route === route)
  return {
    jobs,
    ui,
    log,
    sent,
    results: () => sent('result').map(({ body }) => body.blocked ?? body.error ?? body.ok),
  }
}

test('a backend that answers nothing at once is asked less and less often', async () => {
  const { sent } = started({
    next: [status(204), new Response('{'), Response.json({}), status(204), status(204)],
  })
  await pass(31_000)
  expect(sent('next').map(({ at }) => at / 1000)).toEqual([0, 1, 3, 7, 15, 30])
})

test('an answer that stalls in its body is given up, and polling goes on', async () => {
  const stalls: Answer = signal => new Response(new ReadableStream({ pull: () => held(signal) }))
  const { results } = started({ next: [stalls, status(502), call('browser_read')] })
  await pass(38_000)
  expect(results()).toEqual([true])
})

test('the token never goes to an address that is not https', async () => {
  const { sent, log } = started({}, 'http://cloud.example/v2')
  await pass()
  expect([...sent('next'), ...sent('presence')]).toEqual([])
  expect(log).toHaveBeenCalledWith('poll_failed', {
    status: 0,
    code: 'insecure_backend',
    failures: 1,
    waitMs: 30_000,
  })
})

test("calls are refused with a reason, by the backend's clock, and a forgotten job ends", async () => {
  const tenMinutesAhead = { headers: { Date: new Date(600_000).toUTCString() } }
  const { results, ui } = started({
    next: [
      call('job_start', { args: { host: 'other.example' } }),
      call('browser_eval'),
      call('browser_read', { expires_at: '300' }, tenMinutesAhead),
      call('browser_read', { expires_at: new Date(700_000).toISOString() }),
    ],
  })
  await pass(4000)
  expect(results()).toEqual([
    'host_not_allowed',
    'Unknown browser action: browser_eval',
    'This step expired before the Mac could run it.',
    true,
  ])
  expect(ui.show.mock.calls).toEqual([['amazon.com']])
  expect(ui.hide).not.toHaveBeenCalled()
  await pass(90_000)
  expect(ui.hide).toHaveBeenCalledOnce()
})

test('a stop answers the step that hangs, and the result is posted until it is taken', async () => {
  const { jobs, results } = started({
    next: [call('browser_click'), call('job_start', { args: { host: 'amazon.com' } })],
    result: [status(503), status(429), status(200), status(404)],
  })
  await pass()
  expect(jobs.stopJob()).toBe(true)
  await pass(10_000)
  expect(results()).toEqual(Array(4).fill('stopped'))
})

test('off and on at once leave one poll, and the backend hears only the last word', async () => {
  const { jobs, sent } = started({})
  await pass()
  void jobs.stop()
  jobs.start()
  await pass(20_000)
  expect(sent('next')).toHaveLength(2)
  expect(sent('presence').map(({ body }) => body.enabled)).toEqual([true, true])
})

test('an account that is refused is only asked about again with a recheck', async () => {
  const { jobs } = started({ presence: [status(403)] })
  await pass()
  jobs.start()
  expect(jobs.status()).toMatchObject({ running: false, unavailable: true })
  jobs.start({ recheck: true })
  expect(jobs.status()).toMatchObject({ running: true, unavailable: false })
})
