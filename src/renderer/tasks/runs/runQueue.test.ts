import { expect, test } from 'vitest'
import type { TeamHubRun } from '../../../lib/teamHub/model'
import { queuedRuns } from './runQueue'

const run = (id: string, state: string, validation: string, more = {}) =>
  ({ id, title: id, state, validation: { state: validation, label: '', detail: '' }, ...more }) as TeamHubRun

test('what needs the person comes first, and a finished mission not at all', () => {
  const queue = queuedRuns([
    run('failed', 'failed', 'pending'),
    run('proved', 'passed', 'passed'),
    run('mission:over', 'passed', 'passed'),
    run('mission:waiting', 'waiting', 'missing', { lastMovedAt: 5 }),
    run('mission:always', 'passed', 'passed', { missionAlwaysOn: true, lastMovedAt: '2026-03-02' }),
    run('running', 'running', 'pending'),
    run('supervised', 'passed', 'passed', { sourceLabel: 'Commander supervisor' }),
    run('refuted', 'passed', 'failed'),
  ])
  expect(queue.map(({ run, label, tone }) => `${run.id}: ${label}, ${tone}`)).toEqual([
    'refuted: Needs you, warning',
    'supervised: Proof ready, success',
    'running: Working, working',
    'mission:always: Ready, success',
    'mission:waiting: Ready, muted',
    'proved: Proof ready, success',
    'failed: Waiting, muted',
  ])
})
