import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'

const TARQUEN_GROK_BIN = fileURLToPath(new URL('../../../../test/fakes/grok/grok.js', import.meta.url))
const answer = (text: string) => [
  { type: 'text_start' },
  { content: text },
  { type: 'result', result: text },
  'end',
]

test.each([
  ['a model', { message: 'hello', model: ' grok-5 ' }, {}, answer('You said: hello\nI am grok-5.')],
  ['words like an option', { message: '--help' }, {}, answer('You said: --help')],
  [
    'no sign-in',
    { message: 'is signed out' },
    {},
    [{ error: 'Grok could not finish. Sign in to Grok again in a terminal.' }],
  ],
  [
    'too many words',
    { message: 'x'.repeat(3_000_000) },
    {},
    [{ error: expect.stringContaining('too long for Grok') }],
  ],
  ['its self-test', {}, { TARQUEN_FAKE_GROK: '1' }, answer('FAKE_GROK_OK').slice(1)],
])('Grok with %s', async (_, start, env, events) => {
  const turn = enginesAtWork({ TARQUEN_GROK_BIN, ...env }).chat(start, 'startGrokChat')
  await turn.over()
  expect(turn.events()).toMatchObject([{ type: 'system_init' }, ...events])
})

test('a stop ends the program', async () => {
  const turn = enginesAtWork({ TARQUEN_GROK_BIN }).chat({ message: 'goes silent' }, 'startGrokChat')
  await turn.heard('system_init')
  turn.stop('user')
  await turn.over()
  expect(turn.events()).toMatchObject([{ model: 'grok-4.6' }, { result: '[stopped by user]' }, 'end'])
})
