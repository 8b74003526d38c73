import { expect, test, vi } from 'vitest'
import { events, silence } from '../../../test/fakes/backend/answers'
import { connectedClient } from '../../../test/fakes/backend/connectedClient'
import { createAmbientNuvro } from './cloudAnswers'

const TURN = 'POST /api/nuvro2/turn'
const delta = (content: string) => ({ type: 'text_delta', content })

async function cloud(signedIn = true) {
  const { backend, url, streamSsePostWithRetry: stream } = await connectedClient()
  const config = async () => ({ backendUrl: url, authToken: '', signedIn })
  return { backend, onDelta: vi.fn(), onCharge: vi.fn(), ...createAmbientNuvro({ stream, config }) }
}

test.each([
  [[delta('At '), delta('nine.'), { type: 'receipt', receipt: { billing: { credits_charged: 2 } } }], 2, 2],
  [[{ type: 'result', result: { result: 'At nine.', receipt: { credits: 0 } } }], 0, 0],
  [[delta('At nine.'), { type: 'result', result: 'Other', receipt: { credits: 'abc' } }], 1, 5],
])('answers and charges %j', async (stream, deltas, credits) => {
  const { backend, ask, onDelta, onCharge } = await cloud()
  backend.next(TURN, events(...stream))
  expect(await ask('When?', { model: 'nuvro:max', onDelta, onCharge })).toBe('At nine.')
  expect([onDelta.mock.calls.length, onCharge.mock.calls]).toEqual([deltas, [[credits]]])
  expect(backend.requests).toMatchObject([
    { token: undefined, body: { surface: 'ambient_desktop', max_turns: 1 } },
  ])
})

test('nothing is sent or charged after a stop, for another model, or without a sign-in', async () => {
  const { backend, ask, stop, onCharge } = await cloud()
  backend.next(TURN, silence(delta('At ')))
  await expect(ask('When?', { onDelta: stop, onCharge })).rejects.toThrow()
  const early = ask('When?')
  stop()
  await expect(early).rejects.toThrow('Ambient Nuvro stopped')
  await expect(ask('When?', { model: 'other' })).rejects.toThrow('Unsupported')
  expect([backend.requests.length, onCharge.mock.calls]).toEqual([1, []])
  await expect((await cloud(false)).ask('When?')).rejects.toMatchObject({ statusCode: 401 })
})
