import { expect, onTestFinished, test, vi } from 'vitest'
import { type ControlCall, startControlServer } from '../../controlLine/controlServer'
import { parseBrowserCommand } from './browserCli'
import { browserMcpServer } from './browserMcpServer'

async function line() {
  const call = vi.fn<ControlCall>(async () => ({ ok: true, text: 'Ada has begun.', id: 'h1' }))
  const { url, token, server } = await startControlServer({ call })
  onTestFinished(() => void server.close().closeAllConnections())
  const toolsOf = (thread: string) =>
    browserMcpServer({ NUVRO_BROWSER_URL: url, NUVRO_BROWSER_TOKEN: token, NUVRO_BROWSER_THREAD: thread })
  return { call, url, token, toolsOf }
}

test('a handoff comes back as its sentence and its record, and names the chat where that can travel', async () => {
  const { call, toolsOf } = await line()
  expect(await toolsOf('desk/größe').callTool('team_handoff', {})).toEqual({
    content: [{ type: 'text', text: 'Ada has begun.\n{"ok":true,"text":"Ada has begun.","id":"h1"}' }],
  })
  call.mockResolvedValue({ ok: false, rejected: [] })
  expect(await toolsOf('ß'.repeat(200)).callTool('interface_set', {})).toEqual({
    content: [{ type: 'text', text: '{"ok":false,"rejected":[]}' }],
    isError: true,
  })
  expect(call.mock.calls.map(([, , { threadId }]) => threadId)).toEqual(['desk/größe', ''])
})

test('the line serves only a POST of a named call with the secret', async () => {
  const { call, url, token } = await line()
  const statusOf = async (secret: string, method: string, body?: string) =>
    (await fetch(`${url}/call`, { method, body, headers: { authorization: `Bearer ${secret}` } })).status
  expect(await statusOf('wrong', 'POST', '{"name":"browser_read"}')).toBe(401)
  expect(await statusOf(token, 'GET')).toBe(404)
  expect(await statusOf(token, 'POST', 'null')).toBe(400)
  expect(call).not.toHaveBeenCalled()
})

test.each([
  ['OPEN --new-tab shop.example', 'browser_open', { url: 'shop.example', new_tab: true }],
  ['type 2 a --submit --b', 'browser_type', { ref: 2, text: 'a --b', submit: true }],
  ['type 4', 'browser_type', { ref: 4, text: '' }],
  ['scroll', 'browser_scroll', { direction: 'down' }],
  ['handoff ada weed --from bo the beds', 'team_handoff', { to: 'ada', ask: 'weed the beds', from: 'bo' }],
  ['app p1 fill r2 a --submit', 'app_panel', { pane: 'p1', action: 'fill', ref: 'r2', text: 'a --submit' }],
])('the command "%s"', (words, name, args) => {
  expect(parseBrowserCommand(words.split(' '))).toEqual({ name, args })
})

test.each([
  ['tab 0', 'Usage: browser tab <number>'],
  ['handoff ada', 'Usage: handoff <teammate>'],
  ['app p1 shake', 'Usage: app <pane>'],
  ['App p1 read', 'Commands: open'],
])('"%s" is no command', (words, usage) => {
  expect(() => parseBrowserCommand(words.split(' '))).toThrow(usage)
})
