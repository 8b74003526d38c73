import { once } from 'node:events'
import { expect, test } from 'vitest'
import { spawnMemberWorker, type WorkerLaunch } from './worker'

function hangingWorker(limits: Partial<WorkerLaunch>, script = '') {
  const args = ['-e', `${script}; console.log('ready'); setInterval(() => {}, 1000)`]
  return spawnMemberWorker(process.cwd(), { command: process.execPath, args, env: process.env, ...limits })
}

test('a worker that hangs when it is told to end is gone after its grace', async () => {
  const worker = hangingWorker({ graceMs: 100 }, "process.on('SIGTERM', () => {})")
  await once(worker.stdout, 'data')
  worker.kill('SIGTERM')
  expect(await once(worker, 'close')).toEqual([null, 'SIGKILL'])
})

test('a worker whose time is up is told to end', async () => {
  expect(await once(hangingWorker({ longestSeconds: 0.1 }), 'close')).toEqual([null, 'SIGTERM'])
})

test('a worker that is told to end twice still has its last words', async () => {
  const worker = hangingWorker({}, "process.once('SIGTERM', () => setTimeout(process.exit, 300, 7))")
  await once(worker.stdout, 'data')
  worker.kill('SIGTERM')
  setTimeout(() => worker.kill('SIGTERM'), 100)
  expect(await once(worker, 'close')).toEqual([7, null])
})
