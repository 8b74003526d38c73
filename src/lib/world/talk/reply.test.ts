import { expect, test, vi } from 'vitest'
import { memberModel } from './claudeReply'
import { makeStreamParser } from './streamParser'

const init = { type: 'system', subtype: 'init', model: 'sonnet', tools: [], mcp_servers: [] }
const result = { type: 'result', result: 'Grüße' }
const UNSAFE = 'Claude started with tools or connections enabled.'

test.each([
  ['only a result', [init, result], { ok: true, text: 'Grüße' }],
  ['a tool', [{ ...init, tools: ['Bash'] }, result], { error: UNSAFE }],
  ['a second start', [init, init, result], { error: UNSAFE }],
  ['words before the start', [result, init], { error: 'Claude did not provide a safe startup.' }],
  ['no JSON', [init, 'Hello'], { error: 'Invalid response from Claude.' }],
  ['a failure', [init, { ...result, is_error: true }], { error: 'Claude could not complete this reply.' }],
])('a stream with %s, byte by byte', (_, lines, outcome) => {
  const abort = vi.fn()
  const parser = makeStreamParser({ emit() {}, abort })
  const stream = lines.map(line => (typeof line === 'string' ? line : JSON.stringify(line))).join('\n')
  for (const byte of Buffer.from(stream)) parser.push(Buffer.of(byte))
  expect(parser.finish()).toMatchObject(outcome)
  expect(abort).toHaveBeenCalledTimes('error' in outcome ? 1 : 0)
})

test.each([
  ['---\nModel: "claude-Opus-4.5"\n---\n', 'opus'],
  ['---\nmodel: another-5\n---\n', 'sonnet'],
  ['---\nname: Ada\n---\nmodel: haiku\n', 'sonnet'],
])('%j runs %s', (text, family) => expect(memberModel(text)).toBe(family))
