import { expect, test, vi } from 'vitest'
import { brokenClaude, fakeClaude } from '../../../../test/fakes/claude/fakeClaude'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { processesOf } from '../../../../test/support/launch'
import { NO_GIT_STATUS } from './foreignFolder'

function warmEngines(env: NodeJS.ProcessEnv = {}) {
  const claude = fakeClaude()
  /** Which process got each message: the first, the second and so on. */
  const processOfMessages = () => {
    const messages = claude.calls().filter(({ message }) => message !== undefined)
    const pids = [...new Set(messages.map(({ pid }) => pid))]
    return messages.map(({ pid }) => pids.indexOf(pid) + 1)
  }
  return { claude, processOfMessages, ...enginesAtWork({ ...claude.env, ...env, TARQUEN_WARM_LOCAL: 'on' }) }
}

test('a chat keeps its process until something about it changes', async () => {
  const { chat, needs, processOfMessages } = warmEngines()
  const first = chat({ message: 'one' })
  await first.over()
  const { session_id: resume } = first
    .events()
    .find(event => typeof event === 'object' && 'session_id' in event) as {
    session_id: string
  }
  const second = chat({ message: 'two', resume })
  await second.over()
  expect(second.events()).toEqual([
    expect.objectContaining({ type: 'system_init' }),
    { type: 'text_start', index: 0 },
    { type: 'text_delta', content: 'You said: two', index: 0 },
    { type: 'block_stop', index: 0 },
    expect.objectContaining({ type: 'result', result: 'You said: two' }),
    'end',
  ])
  const other = chat({ message: 'in another chat', threadId: 't2' })
  await other.over()
  await chat({ message: 'a new chat in its place, which must know nothing of it' }).over()
  await chat({ message: 'three', resume, model: 'claude-haiku-4-5' }).over()
  await chat({ message: 'fails quietly', resume, model: 'claude-haiku-4-5' }).over()
  await chat({ message: 'four', resume, model: 'claude-haiku-4-5' }).over()
  // The person has refused hooks that came during the chat.
  needs.folderTrust.gitEnv = async () => NO_GIT_STATUS
  await chat({ message: 'five', resume, model: 'claude-haiku-4-5' }).over()
  expect(processOfMessages()).toEqual([1, 1, 2, 3, 4, 4, 5, 6])
})

test('a running turn takes more words and can be stopped', async () => {
  const { chat, claude, tarquen } = warmEngines()
  const turn = chat({ message: 'sleeps' })
  await turn.heard('system_init')
  const steer = (threadId: string, text: string) =>
    tarquen.steerChat({ requestId: turn.requestId, threadId, text })
  expect(await steer('t1', 'hurry up')).toEqual({ ok: true, mode: 'live' })
  expect(await steer('t1', '  ')).toEqual({ ok: false, fallback: 'queue' })
  expect(await steer('t2', 'hurry up')).toEqual({ ok: false, fallback: 'queue' })
  await vi.waitFor(() => expect(claude.calls().at(-1)?.message).toBe('hurry up'))
  turn.stop('user')
  await turn.over()
  expect(turn.events().slice(-2)).toEqual([expect.objectContaining({ result: '[stopped by user]' }), 'end'])
  await vi.waitFor(() => expect(processesOf(claude.folder)).toEqual([]))
  expect(turn.events().filter(event => event === 'end')).toHaveLength(1)
})

test.each([
  ['the answer to words that came during its last one', {}, /\d\n\nYou said: in French, and in verse$/],
  ['its first answer where an older Claude does not tell of more', { FAKE_CLAUDE_OLDER: '1' }, /\d$/],
])('a turn ends with %s', async (_, env, ending) => {
  const { chat, tarquen } = warmEngines(env)
  const turn = chat({ message: 'streams 1000' })
  await turn.heard('text_delta')
  for (const text of ['in French', 'and in verse'])
    await tarquen.steerChat({ requestId: turn.requestId, threadId: 't1', text })
  await turn.over()
  const pieces = turn
    .events()
    .map(event => (typeof event === 'object' && 'content' in event ? event.content : ''))
  expect(pieces.join('')).toMatch(ending)
})

test('a new process answers also where Claude first tells of a server that ended with the old one', async () => {
  const { chat } = warmEngines({ FAKE_CLAUDE_LOST_SERVER: '1' })
  const turn = chat({ message: 'hello', resume: '0f8fad5b-d9cb-469f-a165-70867728950e' })
  await turn.over()
  expect(turn.events().slice(-2)).toMatchObject([{ result: 'You said: hello' }, 'end'])
})

test('a turn that is stopped while its process starts leaves the process to the next one', async () => {
  const { chat, claude } = warmEngines()
  const turn = chat({ message: 'one' })
  turn.stop('user')
  await turn.over()
  expect(turn.events().at(-1)).toBe('end')
  const next = chat({ message: 'two' })
  await next.over()
  expect(next.events()[0]).toMatchObject({ type: 'system_init' })
  expect(claude.calls().filter(({ message }) => message)).toHaveLength(1)
})

test('a process that dies under a turn ends it', async () => {
  const { chat, claude } = warmEngines()
  const turn = chat({ message: 'sleeps' })
  await turn.heard('system_init')
  process.kill(claude.calls()[0]!.pid, 'SIGKILL')
  await turn.over()
  expect(turn.events().at(-1)).toEqual({
    error: 'Claude could not finish. Try again, or pick another model.',
  })
  const missing = enginesAtWork({ TARQUEN_CLAUDE_BIN: brokenClaude(), TARQUEN_WARM_LOCAL: '1' }).chat({
    message: 'hello',
  })
  await missing.over()
  expect(missing.events().at(-1)).toEqual({
    error: 'Claude could not finish. Install Claude in Settings, Local AI.',
  })
})

test('a chat can have its process before its first message', async () => {
  const { tarquen, project, ownership, claude, chat } = warmEngines()
  const prewarm = (threadId: string, cwd = project) => tarquen.prewarmLocalClaude({ threadId, cwd })
  expect(await prewarm('t1')).toEqual({ ok: true, warm: false })
  expect(await prewarm('t1')).toEqual({ ok: true, warm: true })
  await vi.waitFor(() => expect(claude.calls()).toHaveLength(1))
  expect(await prewarm('t1', '/etc')).toMatchObject({ ok: false, warm: false })
  ownership.claim(99, 'elsewhere', 't3')
  expect(await prewarm('t3')).toEqual({ ok: true, skipped: 'another-window' })
  await chat({ message: 'hello' }).over()
  expect(await enginesAtWork().tarquen.prewarmLocalClaude({})).toEqual({ ok: true, skipped: 'disabled' })
})
