import { expect, test, vi } from 'vitest'
import { createRequestRegistry } from '../application/requests/requestRegistry'
import { createRunningWork } from '../application/requests/runningWork'
import { createAbortChatRequest } from './abortChatRequest'

test('a stop is on record first, then goes through the lanes in their order, whatever fails there', () => {
  const requests = createRequestRegistry({ runningWork: createRunningWork() })
  const steps: string[] = []
  const stop = (name: string) => () => {
    steps.push(name)
    throw new Error(`${name} doesn't answer`)
  }
  requests.trackActiveRequest('r1', { destroy: stop('handle'), closed: false })
  const markTurnEnd = vi.fn(() => void steps.push(requests.abortedRequests.has('r1') ? 'end' : 'too early'))
  const abortChatRequest = createAbortChatRequest({
    requests,
    turns: { markTurnEnd },
    lanes: [
      { name: 'acp', stop: stop('acp') },
      { name: 'codex', stop: stop('codex') },
      { name: 'nuvro2', stop: stop('nuvro2') },
      { name: 'grok' },
    ],
  })
  abortChatRequest('r1', 'superseded')
  expect(steps).toEqual(['end', 'nuvro2', 'handle', 'codex', 'acp'])
  expect(markTurnEnd).toHaveBeenLastCalledWith('r1', { aborted: true, abortSource: 'superseded' })
  abortChatRequest('r1', 'a whim')
  expect(markTurnEnd).toHaveBeenLastCalledWith('r1', { aborted: true, abortSource: 'unknown' })
})
