import { expect, test } from 'vitest'
import type { Message, ToolCall } from '../../../../types'
import { applyFinalResult, liftClosingOptions } from './finalResult'
import { liftOptionsLine } from './optionsLine'
import { reconcileStreamWithResult } from './reconcile'
import { appendStreamText, newStreamMemory, setAssistantText } from './streamText'
import { addToolCall, finishLateCall, finishToolCalls, normalizeToolParts } from './toolParts'

const empty: Message = { id: 'reply', role: 'assistant', createdAt: 0, pending: true }
const streamed = (...pieces: string[]) => {
  const memory = newStreamMemory()
  return pieces.reduce((message, piece) => appendStreamText(message, piece, memory), empty)
}
const read = (id: string, label = 'Reading a.ts'): ToolCall => ({ id, label, done: false })
const partsOf = (message: Message) =>
  message.parts?.map(part => (part.type === 'text' ? part.text : `<${part.id}>`))

test.each([
  ['digits', ['123', '456', '7'], '1234567'],
  ['a name that is cut anywhere', ['src/main', 'App', '.ts'], 'src/mainApp.ts'],
  ['words with their own spaces', ['Hel', 'lo', ' there'], 'Hello there'],
  ['blank lines before the first word', ['\n', '\n', '  Hello'], '  Hello'],
])('pieces are appended as they come: %s', (_, pieces, text) => {
  const message = streamed(...pieces)
  expect(message.text).toBe(text)
  expect(partsOf(message)).toEqual([text])
})

test('text after a tool call stands below its card', () => {
  const memory = newStreamMemory()
  let message = appendStreamText(empty, 'Let me look.', memory)
  message = addToolCall(message, read('t1'), '')
  message = appendStreamText(message, '\n\n', memory)
  message = appendStreamText(message, 'Found', memory)
  message = appendStreamText(message, ' it.', memory)
  expect(partsOf(message)).toEqual(['Let me look.', '<t1>', 'Found it.'])
  expect(message.text).toBe('Let me look.\n\nFound it.')

  const shorter = setAssistantText(message, 'Let me look.\n\nNothing there.')
  expect(partsOf(shorter)).toEqual(['Let me look.', '<t1>', 'Nothing there.'])
  expect(shorter.parts![0]).toBe(message.parts![0])
})

// If a piece cost more the longer the reply is, this would take minutes.
test('a very long reply can be streamed', () => {
  const memory = newStreamMemory()
  let message = empty
  for (let count = 0; count < 200_000; count++) message = appendStreamText(message, 'word ', memory)
  expect(message.text).toBe('word '.repeat(200_000))
})

test('a call is one card, whoever announces it and however its result names it', () => {
  let message = addToolCall(empty, read('t1'), '')
  expect(addToolCall(message, read('t1'), '')).toBe(message)
  message = addToolCall(message, read('t1', 'Reading b.ts'), '')
  expect(partsOf(message)).toEqual(['<t1>', '<t1#2>'])

  message = finishToolCalls(message, ['t1'], ['t1'], 0)
  expect(message.toolCalls).toMatchObject([{ done: true, failed: true }, { done: false }])
  message = finishToolCalls(message, ['unheard of'], [], 0)
  expect(message.toolCalls).toMatchObject([{ done: true }, { done: true }])
  message = finishToolCalls(message, ['unheard of'], [], 0)
  expect(message.toolCalls![2]).toMatchObject({ label: 'unheard of', done: true })
  expect(message.parts!.map(part => part.type === 'tool' && part.tool)).toEqual(message.toolCalls)
  expect(normalizeToolParts(message)).toBe(message)
})

test('a call may end long after its reply, and after others', () => {
  const replies = ['t1', 't2'].map(id => addToolCall(empty, read(id), ''))
  const finished = finishLateCall(replies, { type: 'tool_result', tool_use_id: 't1', content: '' }, 0)
  expect(finished.map(({ toolCalls }) => toolCalls?.[0]?.done)).toEqual([true, false])
  expect(finishLateCall(finished, { type: 'tool_result', tool_use_id: 't1', content: '' }, 0)).toBe(finished)
})

test('an older message gets a part for each of its calls', () => {
  const old: Message = { ...empty, text: 'Done.', toolCalls: [read(''), read('')] }
  expect(partsOf(normalizeToolParts(old))).toEqual(['Done.', '<Reading a.ts>', '<Reading a.ts#2>'])
})

const paragraph = 'The parser reads the file line by line and keeps the last heading.'
test.each([
  ['no result', 'Hello', '', 'keep_stream'],
  ['no stream', '', 'Hello', 'replace'],
  ['other spaces', 'Hello  there', 'Hello there', 'replace'],
  ['the whole answer after its beginning', 'He', 'Hello there, friend', 'replace'],
  ['a part of what was said', 'First this. Then\nthat. Done.', 'Then that.', 'keep_stream'],
  [
    'the last paragraph in almost the same words',
    `Let me look.\n\n${paragraph}`,
    `${paragraph}!?`,
    'replace_tail',
  ],
  ['almost the same words', paragraph, paragraph.replace('keeps', 'holds'), 'append'],
  ['something new', 'Let me look.', 'The tests pass.', 'append'],
])('the result meets the stream: %s', (_, stream, result, decision) => {
  expect(reconcileStreamWithResult(stream, result).decision).toBe(decision)
})

const letters = ['Anna', 'Bert'].map(
  name => `Dear ${name}, you are invited to our garden party on Saturday at four.`,
)
const code = '```py\ndef a():\n\n\n    return 1\n```'
test.each([
  ['said twice', ['Hello there'], 'Hello there', 'Hello there'],
  ['stopped', ['Hello', ' there'], '[stopped by user]', 'Hello there\n\n[stopped by user]'],
  ['only told at the end', [], 'Hello', 'Hello'],
  ['two letters that are almost the same', letters, letters.join('\n\n'), letters.join('\n\n')],
  [
    'its last paragraph again, after code',
    [`${code}\n\n`, paragraph],
    `${paragraph}!?`,
    `${code}\n\n${paragraph}!?`,
  ],
])('the reply reads as it was said: %s', (_, pieces, result, text) => {
  expect(applyFinalResult(streamed(...pieces), result).text).toBe(text)
})

test("an engine's last words stand once, also when they offer moves", () => {
  const words = `${paragraph}\n\nWhat next?\nOPTIONS: [Go on, Stop]`
  const message = appendStreamText(
    addToolCall(streamed('Let me look.'), read('t1'), ''),
    words,
    newStreamMemory(),
  )
  const reply = applyFinalResult(message, words)
  expect(partsOf(reply)).toEqual(['Let me look.', '<t1>', `${paragraph}\n\nWhat next?`])
  expect(reply.serverOptions).toMatchObject([{ label: 'Go on' }, { label: 'Stop' }])
})

test('an answer that comes only with the result stands below the tools', () => {
  const message = addToolCall(streamed('Let me look.'), read('t1'), '')
  expect(partsOf(applyFinalResult(message, 'All is well.'))).toEqual(['Let me look.', '<t1>', 'All is well.'])
})

test.each([
  ['Done.\nOPTIONS: [Run the tests, Show the diff]', 'Done.', ['Run the tests', 'Show the diff']],
  ['OPTIONS: ["Yes, do it" | "No"]\nShall I?', 'Shall I?', ['Yes, do it', 'No']],
  ['Say `OPTIONS: [a, b]` at the end.', 'Say `OPTIONS: [a, b]` at the end.', []],
  ['```\nOPTIONS: [a, b]\n```', '```\nOPTIONS: [a, b]\n```', []],
  ['Done.\nOPTIONS: []', 'Done.', []],
  ['OPTIONS: ["Mend [slug].tsx", "No"]', '', ['Mend [slug].tsx', 'No']],
  ...[
    '**OPTIONS:** [a, b]',
    '**Options**: [a, b]',
    'Options: [a, b]',
    '- `OPTIONS: [a, b]`',
    '**OPTIONS: [a, b]**',
    '> OPTIONS: ["a", "b"].',
    'OPTIONS:\n[\n  "a",\n  "b"\n]',
  ].map((line): [string, string, string[]] => [`Done.\n\n${line}`, 'Done.', ['a', 'b']]),
  ['Pass options: [a, b], or Options: [c].', 'Pass options: [a, b], or Options: [c].', []],
  ['```\n**OPTIONS:** [a, b]\n```', '```\n**OPTIONS:** [a, b]\n```', []],
])('offered moves leave the text: %j', (text, left, labels) => {
  expect(liftOptionsLine(text)).toEqual({ text: left, labels })
})

test('offers of the engine itself win over those in its text', () => {
  const offered = [{ id: 'a', label: 'Go on', message: 'Go on' }]
  const message = { ...streamed('Done.\nOPTIONS: [x, y]'), serverOptions: offered }
  expect(liftClosingOptions(message)).toMatchObject({ text: 'Done.', serverOptions: offered })
})
