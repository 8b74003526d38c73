import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer, get } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createRequestRegistry } from './requestRegistry'
import { createRunningWork } from './runningWork'

const MINUTE = 60_000

function registry() {
  let time = 1_000_000
  const runningWork = createRunningWork()
  const turnStartByRequest = new Map<string, { startedAt: number }>()
  const markTurnEnd = vi.fn(
    (requestId: string, _outcome: object) => void turnStartByRequest.delete(requestId),
  )
  const endComputerUseTurn = vi.fn()
  const requests = createRequestRegistry({
    runningWork,
    startedTurns: () => ({ turnStartByRequest, markTurnEnd }),
    endComputerUseTurn,
    now: () => time,
  })
  return {
    ...requests,
    runningWork,
    markTurnEnd,
    endComputerUseTurn,
    begin: (requestId: string) => turnStartByRequest.set(requestId, { startedAt: time }),
    /** The prune that a timer does every minute. */
    pass(minutes: number) {
      for (let i = 0; i < minutes; i++) {
        time += MINUTE
        requests.pruneActiveTracking(true)
      }
    },
  }
}

function longProcess() {
  const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
  onTestFinished(() => void child.kill('SIGKILL'))
  return child
}

test('a turn that runs for hours can still be stopped; once its process has gone it is forgotten', async () => {
  const { trackActiveRequest, activeRequests, abortedRequests, begin, pass, markTurnEnd } = registry()
  const child = longProcess()
  begin('r1')
  trackActiveRequest('r1', child)
  pass(180)
  expect(activeRequests.get('r1')).toBe(child)
  expect(markTurnEnd).not.toHaveBeenCalled()

  child.kill()
  await once(child, 'exit')
  abortedRequests.add('r1')
  pass(1)
  expect(markTurnEnd, 'its lane gets a minute to tell the end itself').not.toHaveBeenCalled()
  pass(1)
  expect(markTurnEnd.mock.calls).toEqual([['r1', { ok: false, status: 'tracking_expired' }]])
  expect([activeRequests.size, abortedRequests.size]).toEqual([0, 0])
})

test('a turn served over HTTP ends with its request', async () => {
  const server = createServer((_, response) => void response.write('first words')).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const { trackActiveRequest, activeRequests, pass } = registry()
  const request = trackActiveRequest(
    'r1',
    get({ host: '127.0.0.1', port: (server.address() as AddressInfo).port }),
  )
  const [response] = await once(request, 'response')
  response.on('error', () => {})
  pass(40)
  expect(activeRequests.has('r1')).toBe(true)
  request.destroy()
  await once(request, 'close')
  pass(2)
  expect(activeRequests.has('r1')).toBe(false)
})

test('a turn without a handle stays as long as its lane says that it works on it', () => {
  const { runningWork, begin, pass, markTurnEnd, activeNuvro2Turns, endComputerUseTurn } = registry()
  const working = new Set(['r1'])
  runningWork.enter('codex', { serves: id => working.has(id), end: () => {} })
  begin('r1')
  begin('lost')
  activeNuvro2Turns.set('lost', { startedAt: 1 })
  pass(33)
  expect(markTurnEnd.mock.calls.map(([id]) => id)).toEqual(['lost'])
  expect(activeNuvro2Turns.size).toBe(0)
  expect(endComputerUseTurn.mock.calls).toEqual([['lost']])
  working.clear()
  pass(2)
  expect(markTurnEnd.mock.calls.map(([id]) => id)).toEqual(['lost', 'r1'])
})

test('a turn stopped before its process began ends the process at once', async () => {
  const { trackActiveRequest, abortedRequests, activeRequests } = registry()
  abortedRequests.add('r1')
  const child = trackActiveRequest('r1', longProcess())
  expect(activeRequests.size).toBe(0)
  expect(await once(child, 'exit')).toEqual([null, 'SIGTERM'])
})
