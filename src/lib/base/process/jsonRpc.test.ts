import { PassThrough } from 'node:stream'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createJsonRpc, type JsonRpcOptions, writeJsonLine } from './jsonRpc'
import { readJsonLines } from './readLines'

function connect(handlers: Partial<JsonRpcOptions> = {}) {
  const [stdin, stdout] = [new PassThrough(), new PassThrough()]
  const sent: unknown[] = []
  readJsonLines(stdin, message => sent.push(message))
  const rpc = createJsonRpc(message => writeJsonLine(stdin, message), { label: 'agent', ...handlers })
  stdin.on('error', () => {})
  readJsonLines(stdout, rpc.take)
  stdout.on('data', rpc.noteActivity)
  return { rpc, stdin, stdout, sent }
}

test("the other side's request with the id of ours is no reply, however the output is cut", async () => {
  const methods: unknown[] = []
  const { rpc, stdout, sent } = connect({
    onRequest: ({ id }, rpc) => rpc.write({ id, result: 'allowed' }),
    onNotification: ({ method }) => methods.push(method),
  })
  const answer = rpc.request('prompt')
  const output = 'noise\nnull\n{"id":1,"method":"may"}\r\n{"method":"update"}\n{"id":1,"result":"süß"}'
  for (const byte of Buffer.from(output)) stdout.write(Buffer.of(byte))
  stdout.end()
  expect(await answer).toBe('süß')
  expect(methods).toEqual(['update'])
  expect(sent).toEqual([
    { jsonrpc: '2.0', id: 1, method: 'prompt' },
    { jsonrpc: '2.0', id: 1, result: 'allowed' },
  ])
})

test("a request fails with the other side's words, at its end, and when it can't be written", async () => {
  const { rpc, stdin, stdout } = connect()
  const refused = rpc.request('first')
  stdout.write('{"id":1,"error":{"code":-32601,"message":"No such method"}}\n')
  await expect(refused).rejects.toMatchObject({ message: 'No such method', cause: { code: -32601 } })
  const cutOff = rpc.request('second')
  rpc.fail(new Error('agent exited 1'))
  await expect(cutOff).rejects.toThrow('agent exited 1')
  stdin.destroy()
  await expect(rpc.request('third')).rejects.toThrow('destroyed')
  expect(rpc.isWaiting()).toBe(false)
})

test('any output keeps an idle request alive, and no other', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { rpc, stdout } = connect({ timeoutMs: 100 })
  const failures: string[] = []
  rpc.request('fixed').catch(error => failures.push(error.message))
  rpc.request('idle', {}, 100, { idle: true }).catch(error => failures.push(error.message))
  await vi.advanceTimersByTimeAsync(60)
  stdout.write('half a li')
  await vi.advanceTimersByTimeAsync(99)
  expect(failures).toEqual(['agent fixed timed out after 100ms'])
  await vi.advanceTimersByTimeAsync(1)
  expect(failures[1]).toBe('agent idle timed out after 100ms')
})
