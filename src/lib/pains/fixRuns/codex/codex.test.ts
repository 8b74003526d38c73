import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import { createHash } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { gitProject } from '../../../../../test/support/gitProject'
import { readJsonLines } from '../../../base/process/readLines'
import { parseExternalArgs } from './externalArgs'
import { ExternalCodexBridge } from './externalCodexBridge'
import { RETRY_PATCH, type ReplayRecord, replayRetainedCodex } from './replay'
import { assertInheritedSeal } from './seal'

test('only a denied canary proves the seal', () => {
  const env = { NUVRO_ONE_LAP_SANDBOX_PROFILE: '(deny default)', NUVRO_ONE_LAP_RUNTIME_DIR: '/' }
  const check = (canary: string) => () =>
    assertInheritedSeal({ ...env, NUVRO_NATIVE_SANDBOX_CANARY: canary }, 'darwin', readFileSync)
  expect(check('package.json')).toThrow('the protected canary was readable')
  expect(check('/nowhere')).toThrow('was not denied by Seatbelt (ENOENT)')
})

test('no argument widens what the builder may do', () => {
  expect(parseExternalArgs(['fix', '-c', 'model_reasoning_effort="xhigh"', 'it'])).toEqual({
    effort: 'xhigh',
    prompt: 'fix it',
  })
  expect(() => parseExternalArgs(['-c', 'sandbox=none', 'it'])).toThrow('Only model_reasoning_effort')
  expect(() => parseExternalArgs(['--yolo', 'it'])).toThrow('Unsupported native Codex argument: --yolo')
})

test('a changed patch fails the run; any other obstacle leaves it to Codex', () => {
  const { root, project, env } = gitProject({ '.gitignore': '.nuvro\n' })
  const sha256 = createHash('sha256').update('no patch').digest('hex')
  const record = { base: project.run('rev-parse', 'HEAD'), sha256, bytes: 8, model: 'a' } as ReplayRecord
  let said = ''
  const place = {
    cwd: root,
    env: { ...env, CODEX_HOME: `${root}/.nuvro` },
    output: { write: (text: string) => (said = text) },
  }
  const replay = (model = 'a') => replayRetainedCodex(record, { model }, place) || said

  project.write({ [RETRY_PATCH]: 'my patch' })
  expect(replay).toThrow('Retained patch digest changed')
  project.write({ [RETRY_PATCH]: 'no patch' })
  expect(replay('b')).toContain('the requested model changed')
  expect(replay()).toContain('existing Codex login is missing')
  project.write({ '.nuvro/auth.json': '{}' })
  expect(replay()).toContain('the retained patch conflicts with current main')
})

/** A server that sends these messages before it acknowledges the turn. */
function turnWith(...early: object[]) {
  const [stdin, stdout, stderr] = [new PassThrough(), new PassThrough(), new PassThrough()]
  const server = Object.assign(new EventEmitter(), { stdin, stdout, stderr })
  const heard = { said: '', sent: [] as unknown[] }
  readJsonLines(stdin, message => {
    heard.sent.push(message)
    const { id, method } = message as { id?: number; method?: string }
    const answer = { id, result: { thread: { id: 't' }, turn: { id: 'u' } } }
    if (id && method)
      for (const line of [...(method === 'turn/start' ? early : []), answer])
        stdout.write(`${JSON.stringify(line)}\n`)
  })
  const output = { write: (text: string) => (heard.said += text) }
  const bridge = new ExternalCodexBridge(server as unknown as ChildProcessWithoutNullStreams, {
    output,
    errors: output,
  })
  return { heard, turn: bridge.run({ effort: 'high', prompt: 'Fix it' }, '/') }
}

const tells = (method: string, params: object) => ({
  method,
  params: { threadId: 't', turnId: 'u', ...params },
})

test('what comes before the turn is acknowledged is held, and only that of the own turn counts', async () => {
  const { heard, turn } = turnWith(
    tells('item/agentMessage/delta', { itemId: 'm', delta: 'All ' }),
    tells('item/agentMessage/delta', { itemId: 'm', delta: 'other', turnId: 'v' }),
    tells('error', { willRetry: true }),
    tells('error', { threadId: 's' }),
    tells('item/completed', { item: { type: 'agentMessage', id: 'm', text: 'All done.' } }),
    tells('turn/completed', { turn: { id: 'u', status: 'completed' } }),
  )
  await turn
  expect(heard.said).toBe('All done.\n')
  expect(JSON.stringify(heard.sent)).not.toMatch(/jsonrpc|"model"/)
})

test('a request of the server is refused, and fails the turn', async () => {
  const { heard, turn } = turnWith({ id: 0, method: 'item/commandExecution/requestApproval' })
  await expect(turn).rejects.toThrow(
    'Codex requested authority or input: item/commandExecution/requestApproval',
  )
  await expect.poll(() => heard.sent.at(-1)).toMatchObject({ id: 0, error: { code: -32000 } })
})
