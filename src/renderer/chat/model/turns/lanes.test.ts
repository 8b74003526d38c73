import { expect, test, vi } from 'vitest'
import type { Backend } from '../../../../types'
import type { ChatStreams, StreamCallbacks } from './chatStreams'
import { startLane } from './lanes'

test.each<[Backend, keyof ChatStreams, object, string | undefined]>([
  ['claude', 'streamLocalChat', { readOnly: true }, undefined],
  ['nuvro2-pro', 'streamNuvro2Chat', { planMode: true }, 's1'],
])('in plan mode %s is held to reading', async (backend, stream, asked, session_id) => {
  const start = vi.fn(async ({ onEvent }: StreamCallbacks) => onEvent({ type: 'result', session_id: 's1' }))
  const onEvent = vi.fn()
  const turn = {
    projectId: 'p',
    threadId: 't',
    message: '',
    request: '',
    userMessage: '',
    history: [],
    attachments: [],
  }
  await startLane({ [stream]: start } as never, { ...turn, engine: { backend }, planMode: true, onEvent })
  expect(start).toHaveBeenCalledWith(expect.objectContaining(asked))
  expect(onEvent).toHaveBeenCalledWith({ type: 'result', session_id })
})
