import { expect, test } from 'vitest'
import { fakeAcp } from '../../../../test/fakes/acp/fakeAcp'
import { hasEnded, lanesAtWork } from '../../../../test/support/lanesAtWork'
import { devinActivityFromUpdate } from './devinActivity'
import type { DevinRequest } from './devinLane'

const devin = { prompt: 'works', model: 'swe', permissionMode: 'dangerous', maxWallSeconds: 60 }

test('tells steps and words but no thoughts, and leaves no agent behind', async () => {
  const acp = fakeAcp()
  const { spawnDevinAgent, progress, worker } = lanesAtWork(acp.env)
  expect(await spawnDevinAgent(devin)).toMatchObject({
    ok: true,
    transport: 'acp',
    output: 'There is one file.',
  })
  expect(progress.slice(1)).toEqual([
    { kind: 'tool', text: 'Run: ls' },
    { kind: 'text', append: 'There is one file.' },
  ])
  expect(hasEnded(acp.calls()[0]!.pid)).toBe(true)
  expect(worker.stopWorkerChild()).toBe(false)
})

test.each<[Partial<DevinRequest>, object]>([
  [{ prompt: 'asks' }, { output: 'Answered: allow_once' }],
  [{ prompt: 'asks', permissionMode: 'auto' }, { output: 'Answered: cancelled' }],
  [{ prompt: 'reads a file' }, { output: 'Unsupported client operation: fs/read_text_file' }],
  [{ prompt: 'crashes' }, { ok: false, status: 1, timed_out: false, error: 'Out of memory' }],
  [{ prompt: 'gives up' }, { ok: false, error: 'Devin stopped before finishing: cancelled' }],
  [
    { prompt: 'goes silent', maxWallSeconds: 1 },
    { ok: false, timed_out: true },
  ],
])('%o', async (request, expected) => {
  expect(await lanesAtWork(fakeAcp().env).spawnDevinAgent({ ...devin, ...request })).toMatchObject(expected)
})

test('an agent that never opens a session is given up', async () => {
  const { spawnDevinAgent } = lanesAtWork(fakeAcp('hangs at start').env)
  const error = 'member-devin initialize timed out after 50ms'
  expect(await spawnDevinAgent({ ...devin, setupTimeoutMs: 50 })).toMatchObject({ timed_out: true, error })
})

test('a stop ends an agent that does not listen, with what it has started', async () => {
  const { spawnDevinAgent, progress, worker } = lanesAtWork(fakeAcp().env)
  const running = spawnDevinAgent({ ...devin, prompt: 'does not listen' })
  await expect.poll(() => progress, { timeout: 20_000 }).toHaveLength(2)
  expect(worker.stopWorkerChild()).toBe(true)
  const result = await running
  expect(result).toMatchObject({ ok: false, timed_out: false, stopped_early: true })
  await expect.poll(() => hasEnded(Number(/\d+/.exec(result.output)))).toBe(true)
})

test.each([
  [
    { kind: 'edit', locations: [{ path: 'src/a.ts' }] },
    { text: 'Edit: src/a.ts', path: '/garden/src/a.ts' },
  ],
  [{ toolCall: { kind: 'read', input: { file_path: '/w/x/y/z.md' } } }, { text: 'Read: x/y/z.md' }],
  [{ kind: 'think', title: 'Plan\n it' }, { text: 'Action: Plan it' }],
])('the step %j', (tool, expected) => {
  expect(devinActivityFromUpdate({ sessionUpdate: 'tool_call', ...tool }, '/garden')).toMatchObject(expected)
})
