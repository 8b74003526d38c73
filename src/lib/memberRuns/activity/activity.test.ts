import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { memberOperateProgressFromLine } from '../memberRuns'
import { type ActivitySnapshot, createMemberActivity } from './memberActivity'
import { emitMemberOperateProgress } from './progressLines'

function startActivity(root = temporaryFolder()) {
  const activity = createMemberActivity({ root, member: 'ada', receiptPath: 'run.json' })
  const stored = (): ActivitySnapshot => JSON.parse(readFileSync(activity.file, 'utf8'))
  return { ...activity, stored }
}

test('every step is one line, and the file gets the public ones once, a streamed answer as one row', async () => {
  const activity = startActivity()
  const steps = [
    { kind: 'thinking', text: 'Private' },
    { kind: 'tool', text: 'Run:\nls' },
    { kind: 'tool', text: 'Run:\nls' },
    ...['One', ' ', 'file.'].map(append => ({ kind: 'text', append })),
  ]
  const lines: string[] = []
  for (const step of steps) emitMemberOperateProgress(step, activity, { write: line => lines.push(line) })
  expect(lines.join('').trimEnd().split('\n').map(memberOperateProgressFromLine)).toEqual(steps)
  await expect
    .poll(() => activity.stored().events)
    .toMatchObject([
      { id: 1, kind: 'tool', text: 'Run: ls' },
      { id: 4, kind: 'text', text: 'One file.' },
    ])
})

test('the oldest steps make room', () => {
  const { progress, flush, stored } = startActivity()
  for (let step = 0; step <= 40; step++) progress({ kind: 'tool', text: `Step ${step}` })
  flush()
  expect([stored().droppedCount, stored().events[0]?.text]).toEqual([1, 'Step 1'])
})

test.each([
  [{ status: 'operated', ok: true, agent: { output: 'Why' }, reason: 'done' }, 'completed', 'text'],
  [{ status: 'timed_out', ok: false, reason: 'Why' }, 'failed', 'text'],
  [{ status: 'stopped', ok: false, reason: 'Why' }, 'stopped', 'text'],
  [{ status: 'deferred', ok: true, ask: 'Why' }, 'waiting', 'waiting'],
])('%j ends as %s', (payload, status, kind) => {
  const { finish, stored } = startActivity()
  finish({ ...payload, finished_at: 'then' })
  expect(stored()).toMatchObject({ status, finishedAt: 'then', events: [{ kind, text: 'Why' }] })
})

test('a write that fails costs the tick nothing, and is told later', () => {
  const root = temporaryFolder()
  writeFileSync(join(root, '.nuvro'), '')
  const { finish, stored } = startActivity(root)
  rmSync(join(root, '.nuvro'))
  finish({ status: 'operated' })
  expect(stored()).toMatchObject({ status: 'completed', lastWriteError: 'ENOTDIR' })
})
