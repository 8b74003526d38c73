import { expect, onTestFinished, test, vi } from 'vitest'
import { refuse, silence } from '../../../../test/fakes/backend/answers'
import { startFakeBackend } from '../../../../test/fakes/backend/server'
import { createAmbientJudge, resolveJudgeBackend } from './ambientJudge'
import { normalizeJudgeResult } from './judgeResult'
import { TO_ME_INSTRUCTIONS } from './wordings'

test.each([
  [{ AMBIENT_JUDGE: ' Off ', OPENROUTER_API_KEY: 'k' }, 'off'],
  [{ AMBIENT_JUDGE: 'openrouter' }, 'off'],
  [{ AMBIENT_JUDGE: 'nuvro', OPENROUTER_API_KEY: 'k' }, 'nuvro'],
  [{ AMBIENT_JUDGE: 'other', OPENROUTER_API_KEY: 'k' }, 'openrouter'],
  [{}, 'nuvro'],
])('%j chooses %s', (env, backend) => expect(resolveJudgeBackend(env, true)).toBe(backend))

test.each([
  [
    { to_me: { p: 0.9 }, needs_screen: true, latency_ms: 40 },
    { to_me: 0.9, needs_screen: 1, latency_ms: 40 },
  ],
  [
    { to_me: 1.4, usage: { cost: -1 } },
    { to_me: 1, needs_screen: null, latency_ms: 7, usage: null },
  ],
  [
    { to_me: 0, kind: { choice: '?', probs: { task: 0.6, question: 0.6 } } },
    { kind: { choice: 'question' } },
  ],
])('reads %j', (answer, result) => expect(normalizeJudgeResult(answer, 'nuvro', 7)).toMatchObject(result))

test('the route gets only what it knows, no idea that was put off, and rest after it has refused', async () => {
  let time = 0
  const fetchNuvro = vi.fn().mockResolvedValue({ to_me: 0.8 })
  const { judge } = createAmbientJudge({ env: {}, fetchNuvro, now: () => time })
  expect(await judge({ line: 'maybe someday we build an app' })).toMatchObject({ to_me: 0, backend: 'local' })
  await judge({ line: ' skip ', previous_lines: ['a', 'b', ' ', 'c'], screen: { app: 'Mail' } })
  await judge({ line: 'skip', screen: { url: 'x' }, wordingId: 'unheard-of' })
  expect(fetchNuvro.mock.calls.map(([body]) => body)).toEqual([
    {
      line: 'skip',
      previous_lines: ['b', 'c'],
      screen: { app: 'Mail', title: '', url: '' },
      wording_id: 'current',
    },
    { line: 'skip', previous_lines: [] },
  ])

  fetchNuvro.mockResolvedValueOnce({ to_me: null })
  await expect(judge({ line: 'skip' })).rejects.toThrow('no to_me probability')
  fetchNuvro.mockRejectedValueOnce(Object.assign(new Error('Not found'), { statusCode: 404 }))
  await expect(judge({ line: 'skip' })).rejects.toThrow('Not found')
  time += 299_999
  await expect(judge({ line: 'skip' })).rejects.toThrow('backing off')
  time += 1
  expect(await judge({ line: 'skip' })).toMatchObject({ to_me: 0.8 })
})

test("the decisions service is asked with the person's key, and not waited for", async () => {
  const service = await startFakeBackend()
  onTestFinished(service.close)
  const answers = { to_me: { noul: 0.7 }, kind: { probabilities: { task: 0.8 } } }
  service.next('POST /api/alpha/decisions', { answers, usage: { cost: 0.1 } }, refuse(429, 'Slow'), silence())
  const env = { OPENROUTER_API_KEY: ' key ', TARQUEN_OPENROUTER_URL: service.url }
  const ask = (timeoutMs = 20_000) =>
    createAmbientJudge({ env, timeoutMs }).judge({ line: 'fix it', wordingId: 'unheard-of' })

  expect(await ask()).toMatchObject({ to_me: 0.7, kind: { choice: 'task' }, usage: { cost: 0.1 } })
  expect(service.requests[0]).toMatchObject({
    token: 'key',
    body: { state: { line: 'fix it' }, questions: { to_me: { instructions: TO_ME_INSTRUCTIONS } } },
  })
  await expect(ask()).rejects.toThrow('judge HTTP 429: {"detail":"Slow"}')
  await expect(ask(50)).rejects.toThrow('timeout')
})
