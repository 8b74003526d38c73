import { expect, test } from 'vitest'
import type { NativeProblemRun } from '../../types'
import { problemRequestFromText } from './problemRequest'
import { upsertProblemRunMessage } from './runMessage'

test.each([
  ['Can you please make me a notes app?', { kind: 'app', target: 'desktop' }],
  ['build an app to track my reading', { kind: 'app' }],
  ['make me an app', { kind: 'app-help' }],
  ['make me a calculator app', { kind: 'app-unsupported' }],
  ['/stop  APP', { kind: 'stop' }],
  ['/fix', { kind: 'help' }],
  ['/fix: the sidebar jumps', { kind: 'fix', problem: 'the sidebar jumps', target: 'project' }],
  [
    'please report a bug - the browser forgets tabs',
    { problem: 'the browser forgets tabs', target: 'desktop' },
  ],
  ['fix this app', { kind: 'fix', target: 'desktop' }],
  ['/fix it closes without reporting an error', { kind: 'fix' }],
])('%j is a request', (text, request) => expect(problemRequestFromText(text, true)).toMatchObject(request))

test.each([
  'make me a notes app?',
  'make a react app',
  'make an app for android',
  'create app icons',
  'create app.py with a counter',
  'make sure the app starts faster',
  'make a notes app later',
  'build a notes app or an ideas app',
  'What if we fix the login?',
  '"fix this app"',
  'fix the application form',
  '/fixture',
  "flag this problem, but don't fix it",
])('%j is an ordinary message', text => expect(problemRequestFromText(text, true)).toBeUndefined())

test('fixes have to be enabled', () => expect(problemRequestFromText('/fix the sidebar')).toBeUndefined())

test("a run's message changes in place, and never goes back", () => {
  const at = (second: number, stage: NativeProblemRun['stage']): NativeProblemRun => ({
    runId: 'r',
    stage,
    commit: 'abc',
    updatedAt: `2026-01-01T10:00:0${second}Z`,
  })
  const reviewing = upsertProblemRunMessage([], at(2, 'reviewing'))
  for (const old of [at(1, 'landing'), at(2, 'building')])
    expect(upsertProblemRunMessage(reviewing, old)).toBe(reviewing)
  const merged = upsertProblemRunMessage(reviewing, at(3, 'merged'))
  expect(merged).toMatchObject([{ text: 'Fix merged\n\nCommit: abc.', createdAt: reviewing[0]!.createdAt }])
  expect(upsertProblemRunMessage(merged, at(4, 'blocked'))).toBe(merged)
})
