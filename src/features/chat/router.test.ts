import { expect, test } from 'vitest'
import { fakeClaude } from '../../../test/fakes/claude/fakeClaude'
import { enginesAtWork } from '../../../test/support/enginesAtWork'

test("a window can't stop another window's turn", async () => {
  const { ownership, tarquen, requests, chat } = enginesAtWork(fakeClaude().env)
  ownership.claim(99, 'elsewhere', 't2')
  tarquen.abortChat('elsewhere', 'user')
  expect(requests.abortedRequests.size).toBe(0)
  const own = chat({ message: 'hello' })
  own.stop('user')
  expect(own.ends()).toEqual([])
  await own.over()
  expect(requests.abortedRequests.size).toBe(0)
})

test('the self-test of replies answers instead of an engine and leaves no trace in the log', async () => {
  const claude = fakeClaude()
  const env = { ...claude.env, TARQUEN_RECEIPT_ACTION_SMOKE: '1', TARQUEN_WARM_LOCAL: '1' }
  const { chat, telemetry, tarquen } = enginesAtWork(env)
  const turn = chat({ message: 'hello' })
  await turn.over()
  const text = 'Receipt action smoke captured Local Claude.'
  expect(turn.events()).toEqual([
    { type: 'text_delta', content: text, index: 0 },
    { type: 'result', result: text, duration_ms: 1 },
    'end',
  ])
  expect(await tarquen.prewarmLocalClaude({})).toEqual({ ok: true, skipped: 'receipt-action-smoke' })
  expect([claude.calls(), telemetry]).toEqual([[], []])
})
