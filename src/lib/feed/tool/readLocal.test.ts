import { expect, test } from 'vitest'
import { readLocal } from './readLocal'

const unavailable = { ok: false, unavailable: true }

test.each([
  ['noise around the answer', { status: 0, stdout: 'hi\n{"a":1}\nbye' }, { ok: true, data: { a: 1 } }],
  ['a card about a locked database', { status: 0, stdout: '{"a":"database is locked"}' }, { ok: true }],
  ['a list', { status: 0, stdout: '[{"a":1}]' }, unavailable],
  ['no such command, whatever it prints', { status: 2, stdout: '{"ok":true}' }, unavailable],
  ['an older feed', { status: 1, stderr: 'Not logged in' }, unavailable],
  ['a refusal without words', { status: 1, stdout: '{"ok":false}' }, unavailable],
  ['no tool', { status: null }, unavailable],
  ['killed', { status: null, signal: 'SIGKILL' as const }, { status: 500 }],
  ['too slow', { status: null, timedOut: true }, { status: 0, message: 'That took too long. Try again.' }],
  ['busy by its own word', { status: 1, stdout: '{"error":{"busy":true}}' }, { status: 503, busy: true }],
  [
    'its own refusal',
    { status: 0, stdout: '{"ok":false,"error":{"message":"No","status":403,"code":"holds_key"}}' },
    { status: 403, message: 'No', code: 'holds_key' },
  ],
])('%s', (_, run, answer) => {
  const quiet = { stdout: '', stderr: '', error: '', timedOut: false, durationMs: 1 }
  expect(readLocal({ ...quiet, ok: run.status === 0, ...run })).toMatchObject(answer)
})
