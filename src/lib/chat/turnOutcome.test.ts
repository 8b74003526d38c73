import { expect, test } from 'vitest'
import { nuvro2NoReasonLine, type TurnEnd, turnErrorClass } from './turnOutcome'

test.each<[string, TurnEnd, ReturnType<typeof turnErrorClass>]>([
  ['a good end', { ok: true, exitCode: 0, error: '' }, null],
  ['the application quits', { ok: false, aborted: true, status: 'app_quit' }, null],
  ['stopped by the person', { aborted: true, error: 'socket hang up' }, 'stopped'],
  ['its window went away', { aborted: true, status: 'renderer_destroyed' }, 'app_closed'],
  ['the lane names the class itself', { error: 'odd', errorClass: 'tools' }, 'tools'],
  ['the lane names no class of ours', { error: 'odd', errorClass: 'sk-secret' }, 'engine_error'],
  ['the engine was busy', { ok: false, busy: true, error: 'timeout' }, 'busy'],
  ['credits before the time-out', { error: 'Timed out: no credits left' }, 'credits'],
  ['a number that is a status', { error: 'HTTP 401' }, 'auth'],
  ['a number that only holds one', { error: 'line 4012' }, 'engine_error'],
  ['a written time-out', { error: new Error('The engine timed out.') }, 'timeout'],
  ['a lost line', { error: 'read ECONNRESET' }, 'network'],
  ['a bad gateway', { error: 'upstream said 502' }, 'service'],
  ['the empty reply', { error: 'Nuvro did not send an answer this time.' }, 'empty_reply'],
  ['text before status', { error: 'connection reset', status: 'budget_exhausted' }, 'network'],
  ['status alone', { ok: false, status: 'budget_exhausted' }, 'step_limit'],
  ['an exit code that is no number', { exitCode: 'abc' }, 'engine_exit'],
  ['nothing says why', { ok: false, status: 'tracking_expired' }, 'no_reason'],
])('a turn that ended is logged under one fixed word: %s', (_, end, errorClass) => {
  expect(turnErrorClass(end)).toBe(errorClass)
})

test('a failed turn never ends without a word, and never with two', () => {
  expect(nuvro2NoReasonLine({ ok: false })).toBe('That did not go through. Try again.')
  for (const explained of [{ ok: true }, { ok: false, stepLimit: true }, { ok: false, replaced: true }])
    expect(nuvro2NoReasonLine(explained)).toBe('')
})
