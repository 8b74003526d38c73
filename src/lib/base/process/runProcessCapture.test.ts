import { expect, onTestFinished, test, vi } from 'vitest'
import { createProcessCapture, type ProcessCaptureOptions } from './runProcessCapture'

const runProcessCapture = createProcessCapture({
  agentPathEnv: () => ({ ...process.env, FROM: 'the agent environment' }),
  defaultSpawnCwdAsync: async cwd => cwd ?? '/',
})
const script = (code: string, options = {}) => runProcessCapture(process.execPath, ['-e', code], options)

test('answers what a program made of its input, in its folder and environment', async () => {
  const run = await runProcessCapture('sh', ['-c', 'cat; pwd; echo "$FROM" >&2'], { input: 'prompt\n' })
  expect(run).toMatchObject({ ok: true, status: 0, stdout: 'prompt\n/\n', stderr: 'the agent environment\n' })
  expect(run).toMatchObject({ error: '', timedOut: false })
})

test('a failed run is an answer, not an error', async () => {
  expect(await script('process.exit(3)')).toMatchObject({ ok: false, status: 3, error: '' })
  const missing = await runProcessCapture('no-such-program', [])
  expect(missing).toMatchObject({ ok: false, status: null, timedOut: false })
  expect(missing.error).toContain('ENOENT')
  expect(await runProcessCapture('a\0b', [])).toMatchObject({ ok: false, status: null })
})

test('a program that ends before it has read its input harms nobody', async () => {
  expect(await script('process.exit(0)', { input: 'x'.repeat(5_000_000) })).toMatchObject({ ok: true })
})

test('keeps the newest output, with characters whole that arrive in halves', async () => {
  const halves = `process.stdout.write(Buffer.from([0xe2, 0x82]))
    setTimeout(() => process.stdout.write(Buffer.from([0xac])), 50)`
  expect((await script(halves)).stdout).toBe('€')
  const long = await script(`console.log('old'.repeat(50000) + 'the end')`, { maxOutput: 8 })
  expect(long.stdout).toBe('the end\n')
})

test('a program that takes too long is stopped, and killed when it ignores that', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const runStubborn = (passing: number, options?: ProcessCaptureOptions) =>
    runProcessCapture('sh', ['-c', 'trap "" TERM; echo $$; while :; do sleep 0.1; done'], {
      timeoutMs: 500,
      // The time passes only when it has told its number, also on a busy machine.
      onChild: ({ stdout }) =>
        stdout!.once('data', () => setImmediate(() => vi.advanceTimersByTime(passing))),
      ...options,
    })
  const left = await runStubborn(2000)
  expect(left).toMatchObject({ ok: false, status: null, timedOut: true, error: 'sh timed out after 500ms' })
  process.kill(Number(left.stdout), 'SIGKILL')

  const killed = await runStubborn(600, { forceKillAfterMs: 100 })
  expect(killed).toMatchObject({ ok: false, timedOut: true })
  expect(() => process.kill(Number(killed.stdout), 0)).toThrow('ESRCH')
})

test('a process left behind with the output open does not hold up the answer', async () => {
  const run = await runProcessCapture('sh', ['-c', 'sleep 600 & echo $!'])
  expect(run).toMatchObject({ ok: true, status: 0 })
  process.kill(Number(run.stdout))
})
