import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { type ControlCall, createControlLine } from '../../controlLine/controlLine'
import { parseBrowserCommand } from './browserCli'
import { browserMcpServer } from './browserMcpServer'

test('a handoff comes back as its sentence and its record', async () => {
  const call = vi.fn<ControlCall<object>>(async () => ({ ok: true, text: 'Ada has begun.', id: 'h1' }))
  const line = createControlLine({ folder: join(temporaryFolder(), 'line'), call })
  onTestFinished(line.stop)
  const { url, tokenFile } = await line.connect({})
  const { callTool } = browserMcpServer({ NUVRO_BROWSER_URL: url, NUVRO_BROWSER_TOKEN_FILE: tokenFile })
  const { signal } = new AbortController()
  expect(await callTool('team_handoff', {}, signal)).toEqual({
    content: [{ type: 'text', text: 'Ada has begun.\n{"ok":true,"text":"Ada has begun.","id":"h1"}' }],
  })
  call.mockResolvedValue({ ok: false, rejected: [] })
  expect(await callTool('interface_set', {}, signal)).toEqual({
    content: [{ type: 'text', text: '{"ok":false,"rejected":[]}' }],
    isError: true,
  })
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
