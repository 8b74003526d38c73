import { once } from 'node:events'
import { expect, test } from 'vitest'
import { spawnMemberWorker } from './worker'

test('a worker that hangs when it is told to end is gone after its grace', async () => {
  const script = "process.on('SIGTERM', () => {}); console.log('ready'); setInterval(() => {}, 1000)"
  const launch = { command: process.execPath, args: ['-e', script], env: process.env }
  const worker = spawnMemberWorker(process.cwd(), launch, 100)
  await once(worker.stdout, 'data')
  worker.kill('SIGTERM')
  expect(await once(worker, 'close')).toEqual([null, 'SIGKILL'])
})
