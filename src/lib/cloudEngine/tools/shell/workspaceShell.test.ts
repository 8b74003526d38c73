import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { desktopToolsAtWork } from '../../../../../test/support/desktopToolsAtWork'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { detectMachine } from '../../../base/machine'
import { sendSignal } from '../../../base/process/sendSignal'

/** A shell that finds these programs first. */
async function shell(programs: Record<string, string> = {}) {
  const bin = temporaryFolder()
  for (const [name, script] of Object.entries(programs))
    writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  const atWork = await desktopToolsAtWork(
    { '.nuvro/settings.json': JSON.stringify({ permissions: { deny: ['Bash(rm:*)'] } }) },
    {
      env: { PATH: `${bin}:${process.env.PATH}` },
      machine: { ...detectMachine({}), program: () => join(bin, 'nc') },
    },
  )
  return {
    ...atWork,
    run: (command: string, turn = {}, args = {}) => atWork.fileOp({ type: 'bash', command, ...args }, turn),
  }
}

test('a command that fails is a result, with the beginning of its output', async () => {
  const { run, telemetry } = await shell()
  expect(await run('yes | head -c 20000; echo no >&2; exit 3')).toEqual({
    status: 'ok',
    stdout: 'y\n'.repeat(6000),
    stderr: 'no\n',
    outcome: 'error',
    exit_code: 3,
  })
  expect(telemetry).toMatchObject([{ kind: 'nuvro2_tool_call', type: 'bash', ok: false }])
})

test('a time-out ends all that the command started; a command that ends may leave a server', async () => {
  const { run } = await shell()
  const late = await run('sleep 600 & echo $!; wait', {}, { timeout_seconds: 2 })
  expect(late).toMatchObject({ outcome: 'timeout', exit_code: null, stderr: '\n[command timed out]' })
  await expect.poll(async () => (await run(`ps -o stat= -p ${late.stdout}`)).stdout).toMatch(/^(?:Z|$)/)

  const served = await run('sleep 600 & echo $!')
  onTestFinished(() => void sendSignal(Number(served.stdout), 'SIGKILL'))
  expect(served.outcome).toBe('ok')
  expect(sendSignal(Number(served.stdout), 0)).toBe(true)
})

test.each([
  ['rm x; nuvro youtube notes x', { planMode: true }, 'Plan mode is read-only (blocked bash).'],
  ['rm x; nuvro youtube notes x', {}, 'Denied by permission rule: Bash(rm:*)'],
  [
    'cat /elsewhere/a.pdf',
    { extraReadPaths: ['/elsewhere/a.pdf'] },
    'External attachment paths are read-only',
  ],
  ['echo nuvro  iMessage \\\n send', {}, 'Blocked: iMessage send'],
  ['echo send Messages osascript', {}, 'Blocked: Messages.app send'],
  ['echo sendblue', {}, 'Blocked: SMS send'],
])('%s is refused: %j', async (command, turn, error) => {
  const { run } = await shell()
  expect(await run(command, turn)).toEqual({
    status: 'error',
    error: expect.stringContaining(error),
    exit_code: 126,
  })
})

test('video notes land in the chat later, saved when the person asked for that', async () => {
  const { landed, run } = await shell({ nuvro: 'echo "$@"' })
  expect(await run('nuvro youtube notes abc', { userMessage: 'Keep this' })).toMatchObject({
    outcome: 'background',
  })
  await expect.poll(() => landed[0]).toMatch(/youtube notes --save abc\n\nSaved to your project notes/)
  expect(await run('nuvro youtube notes abc', { threadKey: '' })).toMatchObject({
    stdout: 'youtube notes abc\n',
  })
})

test('git goes by port 443 when port 22 is silent, unless the person has chosen an ssh', async () => {
  const { run } = await shell({ nc: 'exit 1', ssh: 'echo "ssh $*" >&2; exit 255' })
  const said = async (command: string) => (await run(command)).stderr
  expect(await said('git init -q . && git ls-remote git@github.com:a/b')).toMatch(
    /port 22 did not answer.*ssh -o ConnectTimeout=10 -o HostName=ssh.github.com -o Port=443 -o HostKeyAlias=github.com /s,
  )
  expect(await said('git fetch git@localhost:a/b')).toMatch(/^ssh -o ConnectTimeout=10 (?!-o HostName)/)
  await run("git config core.sshCommand 'ssh -v'")
  expect(await said('git fetch git@github.com:a/b')).toMatch(/^ssh -v /)
})

test('a quit ends a command that is still running', async () => {
  const { run, tools, workDir } = await shell()
  const running = run('touch begun; sleep 600')
  await expect.poll(() => existsSync(join(workDir, 'begun')), { timeout: 15_000 }).toBe(true)
  tools.endCommands()
  expect(await running).toMatchObject({ outcome: 'error' })
})
