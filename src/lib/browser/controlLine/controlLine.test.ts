import { once } from 'node:events'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { type ControlCall, createControlLine } from './controlLine'
import { postToApp, resolveToken } from './postToApp'
import { serveTools } from './serveTools'

interface Chat {
  threadId: string
}

function lineAtWork() {
  const folder = join(temporaryFolder(), 'line')
  const call = vi.fn<ControlCall<Chat>>(async (_name, _args, { threadId }) => ({ ok: true, threadId }))
  const line = createControlLine({ folder, call })
  onTestFinished(line.stop)
  return { folder, call, line }
}

test('the secret alone says which chat calls, and ends with the line', async () => {
  const { folder, line } = lineAtWork()
  const [ada, bo] = [await line.connect({ threadId: 'ada' }), await line.connect({ threadId: 'bo' })]
  expect(await line.connect({ threadId: 'ada' })).toEqual(ada)
  expect(statSync(ada.tokenFile).mode & 0o777).toBe(0o600)

  const call = async (secret: string, method = 'POST', body = '{"name":"read","threadId":"bo"}') => {
    const headers = { authorization: `Bearer ${secret}`, 'x-nuvro-thread': 'bo' }
    const answer = await fetch(`${ada.url}/call`, { method, headers, ...(method === 'POST' && { body }) })
    return [answer.status, await answer.json()]
  }
  const [adas, bos] = [ada, bo].map(({ tokenFile }) => readFileSync(tokenFile, 'utf8')) as [string, string]
  expect(await call(adas)).toEqual([200, { ok: true, threadId: 'ada' }])
  expect(await call(bos)).toEqual([200, { ok: true, threadId: 'bo' }])
  expect(await call('guessed')).toEqual([401, { ok: false, error: 'unauthorized' }])
  expect(await call(adas, 'GET')).toEqual([404, { ok: false, error: 'not found' }])
  expect(await call(adas, 'POST', 'null')).toEqual([400, { ok: false, error: 'bad request' }])
  expect(await call(adas, 'POST', 'x'.repeat(2_000_000))).toEqual([
    413,
    { ok: false, error: 'The call is too large.' },
  ])

  await line.stop()
  expect(existsSync(folder)).toBe(false)
})

test('what waits for an engine that has given up is told so', async () => {
  const { call, line } = lineAtWork()
  const { url, tokenFile } = await line.connect({ threadId: 'ada' })
  const token = await resolveToken(tokenFile)
  call.mockImplementation(async (_name, _args, _chat, hungUp) => once(hungUp, 'abort'))
  const [input, output] = [new PassThrough(), new PassThrough()]
  const server = {
    name: 'tools',
    tools: [{ name: 'ask' }],
    async callTool(name: string, args: object, signal: AbortSignal) {
      const { error } = await postToApp({ baseUrl: url, token, name, args, signal })
      return { content: [{ text: error }] }
    },
  }
  const served = serveTools(server, input, output)
  input.write('{"jsonrpc":"2.0","id":1,"method":"tools/call","params":{"name":"ask"}}\n')
  await vi.waitFor(() => expect(call).toHaveBeenCalled())
  input.end('{"method":"notifications/cancelled","params":{"requestId":1}}\n')
  await served
  await vi.waitFor(() => expect(call.mock.calls[0]![3].aborted).toBe(true))
})

test.each([
  ['initialize', { protocolVersion: '2099-01-01' }, { protocolVersion: '2099-01-01' }],
  ['initialize', { protocolVersion: 7 }, { protocolVersion: '2025-06-18' }],
])('%s with %j', async (method, params, result) => {
  expect(await answerTo({ id: 1, method, params })).toMatchObject({ id: 1, result })
})

test('several messages at once are refused in words', async () => {
  expect(await answerTo([{ id: 1, method: 'ping' }])).toMatchObject({ id: null, error: { code: -32600 } })
})

async function answerTo(message: object) {
  const [input, output] = [new PassThrough(), new PassThrough()]
  input.end(`${JSON.stringify(message)}\n`)
  await serveTools({ name: 'tools', tools: [], callTool: async () => ({ content: [] }) }, input, output)
  output.end()
  return JSON.parse(await text(output))
}
