import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeCodex } from '../../../../test/fakes/codex/fakeCodex'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { processesOf } from '../../../../test/support/launch'
import { noEngineNeighbours } from '../../../../test/support/neighbours'
import type { ChatEventEnvelope, CodexChatStartPayload, CodexThreadGoal, TarquenEvent } from '../../../types'
import { sleep } from '../../base/async/sleep'
import { NO_GIT_STATUS } from '../claude/foreignFolder'

const soon = <Found>(look: () => Found) => vi.waitFor(look, { timeout: 10_000, interval: 5 })

const STOPPED = [expect.objectContaining({ type: 'result', result: '[stopped by user]' }), 'end']

function codexAtWork(options: Parameters<typeof enginesAtWork>[1] = {}, env: NodeJS.ProcessEnv = {}) {
  const codex = fakeCodex()
  const { chat: start, ...work } = enginesAtWork({ ...codex.env, ...env }, options)
  const chat = (turn: Partial<CodexChatStartPayload>) => start(turn, 'startCodexChat')
  const heard: ChatEventEnvelope[] = []
  work.tarquen.onChatEvent(event => heard.push(event))
  return {
    ...work,
    codex,
    chat,
    heard,
    /** A whole turn; answers the thread with which the chat goes on. */
    async talk(turn: Partial<CodexChatStartPayload>) {
      const { over, events } = chat(turn)
      await over()
      return sessionOf(events())
    },
    processes: () => processesOf(codex.folder),
  }
}

function sessionOf(events: unknown[]): string {
  const [init] = events as Extract<TarquenEvent, { type: 'system_init' }>[]
  return init?.session_id ?? ''
}

test('a chat keeps its process and its thread from one turn to the next', async () => {
  const { chat, talk, codex, project, telemetry } = codexAtWork()
  const first = chat({ message: 'thinks', reasoningEffort: 'high', speedMode: 'fast' })
  await first.over()
  const resume = sessionOf(first.events())
  expect(first.events()).toEqual([
    {
      type: 'system_init',
      session_id: resume,
      model: 'gpt-6-astra',
      cwd: project,
      skills: ['imagegen', 'tidy'],
      codexProfileId: 'default',
    },
    ...['Hm.', '\n\n', 'Aha.'].map(content => ({ type: 'thinking_delta', content, index: 0 })),
    { type: 'text_start', index: 0 },
    ...['Thought ', 'about ', 'it.'].map(content => ({ type: 'text_delta', content, index: 0 })),
    { type: 'result', result: '', duration_ms: 5 },
    'end',
  ])
  await talk({ message: 'my secret plan', reasoningEffort: 'high', speedMode: 'fast', resume })
  expect(codex.methods()).toEqual([
    ...['start', 'initialize', 'thread/start', 'skills/list', 'turn/start'],
    'turn/start',
  ])
  expect(codex.asked('start')?.args).toEqual([
    'app-server',
    ...['-c', 'model="gpt-6-astra"', '-c', 'model_reasoning_effort="high"', '-c', 'service_tier="fast"'],
    ...['--listen', 'stdio://'],
  ])
  expect(codex.asked('turn/start')).toEqual({
    threadId: resume,
    input: [
      {
        type: 'text',
        text: 'my secret plan',
        text_elements: [],
      },
    ],
  })
  expect(telemetry.map(({ kind, ok }) => [kind, ok])).toEqual([
    ['turn_start', undefined],
    ['turn_end', true],
    ['turn_start', undefined],
    ['turn_end', true],
  ])
  expect(JSON.stringify(telemetry)).not.toContain('secret')
})

test('which thread a message goes to', async () => {
  const { talk, codex, processes } = codexAtWork()
  const resume = await talk({ message: 'hello' })
  expect(await talk({ message: 'other settings', speedMode: 'ultrafast', resume }), 'the same').toBe(resume)
  await soon(() => expect(processes(), 'on a process in place of the old one').toHaveLength(1))
  const anew = await talk({ message: 'a new chat', speedMode: 'ultrafast' })
  expect(anew).not.toBe(resume)
  expect(codex.methods().filter(method => method === 'start')).toHaveLength(2)
  const lost = await talk({ message: 'what Codex has forgotten', speedMode: 'ultrafast', resume: 'gone' })
  expect([resume, anew, 'gone', '']).not.toContain(lost)
})

test.each([
  [
    'is refused',
    'Codex could not finish. Sign in to Codex again in Settings, Local AI.',
    { errorClass: 'auth' },
  ],
  ['fails the old way', 'Codex could not finish. Try again, or pick another model.', {}],
  ['crashes', 'Codex could not finish. Try again, or pick another model.', { exitCode: 101 }],
])('a turn that %s is told and logged as failed, and the chat goes on', async (message, error, end) => {
  const { chat, talk } = codexAtWork()
  const turn = chat({ message })
  await turn.over()
  expect(turn.events().slice(1)).toEqual([{ error }])
  expect(turn.ends()).toEqual([expect.objectContaining({ error, errorDetail: expect.any(String), ...end })])
  expect(await talk({ message: 'hello' })).not.toBe('')
})

test('a missing program is told as such', async () => {
  const { chat } = codexAtWork({}, { TARQUEN_CODEX_BIN: 'no-such-codex' })
  const turn = chat({ message: 'hello' })
  await turn.over()
  expect(turn.events()).toEqual([{ error: 'Codex could not finish. Install Codex in Settings, Local AI.' }])
})

test('a stop interrupts the turn, and the same process takes the next one', async () => {
  const { chat, talk, processes } = codexAtWork()
  const turn = chat({ message: 'sleeps' })
  await turn.heard('text_delta')
  const [process] = processes()
  turn.stop('user')
  await turn.over()
  expect(turn.events().slice(-2)).toEqual(STOPPED)
  expect(turn.ends()).toEqual([expect.objectContaining({ abortSource: 'user', errorClass: 'stopped' })])
  await talk({ message: 'hello', resume: sessionOf(turn.events()) })
  expect(processes()).toEqual([process])
})

test('a stop that comes before Codex can be interrupted is not lost', async () => {
  const { chat, codex, processes } = codexAtWork()
  const unstarted = chat({ message: 'sleeps' })
  unstarted.stop('user')
  expect(unstarted.events()).toEqual(STOPPED)

  const starting = chat({ message: 'sleeps' })
  await soon(() => expect(processes()).toHaveLength(1))
  starting.stop('user')
  expect(starting.events()).toEqual(STOPPED)
  await soon(() => expect(processes()).toEqual([]))
  expect(codex.methods()).not.toContain('turn/start')

  const accepted = chat({ message: 'sleeps' })
  await soon(() => expect(codex.methods()).toContain('turn/start'))
  accepted.stop('user')
  await accepted.over()
  expect(accepted.events().slice(-2)).toEqual(STOPPED)
})

test('after a stop that Codex does not confirm, a new process goes on with the chat', async () => {
  const { chat, talk, processes } = codexAtWork()
  const turn = chat({ message: 'does not listen' })
  await turn.heard('text_delta')
  turn.stop('superseded')
  const next = chat({ message: 'hello' })
  await next.over()
  expect(next.events(), 'as long as it may still end').toEqual([{ error: 'codex is already running a turn' }])
  expect(next.ends()).toEqual([expect.objectContaining({ busy: true, errorClass: 'busy' })])
  await turn.over()
  expect(turn.events().slice(-2)).toEqual(STOPPED)
  const resume = sessionOf(turn.events())
  expect(await talk({ message: 'hello', resume })).toBe(resume)
  await soon(() => expect(processes()).toHaveLength(1))
})

test('a stop that is not about this turn alone ends the process at once', async () => {
  const { chat, processes } = codexAtWork()
  const turn = chat({ message: 'sleeps' })
  await turn.heard('text_delta')
  turn.stop('new_chat')
  expect(turn.events().slice(-2)).toEqual(STOPPED)
  await soon(() => expect(processes()).toEqual([]))
})

test('Codex runs a command only when the person agrees', async () => {
  const { chat, heard, tarquen } = codexAtWork()
  for (const decision of ['accept', 'decline'] as const) {
    const turn = chat({ message: 'runs ls' })
    const approval = await soon(() => {
      const event = heard.findLast(({ type }) => type === 'codex-approval')
      if (event?.type !== 'codex-approval' || event.requestId !== turn.requestId)
        throw new Error('Not asked.')
      return event.data
    })
    expect(approval).toMatchObject({ title: 'Review command', canApprove: true })
    expect(await tarquen.respondCodexApproval({ approvalId: approval.id, decision })).toEqual({ ok: true })
    await turn.over()
    expect(turn.events()).toContainEqual({ type: 'text_delta', content: `${decision}.`, index: 0 })
    expect(await tarquen.respondCodexApproval({ approvalId: approval.id, decision })).toMatchObject({
      ok: false,
    })
  }
})

test('words that are added reach the running turn', async () => {
  const { chat, tarquen, codex } = codexAtWork()
  const { requestId, heard } = chat({ message: 'sleeps' })
  await heard('text_delta')
  const steer = { requestId, threadId: 't1', text: ' hurry ' }
  expect(await tarquen.steerChat(steer)).toEqual({ ok: true, mode: 'live' })
  expect(codex.asked('turn/steer')?.input).toEqual([{ type: 'text', text: 'hurry', text_elements: [] }])
  expect(await tarquen.steerChat({ ...steer, threadId: 't2' })).toEqual({ ok: false, fallback: 'queue' })
})

test('helpers outlive their turn and its process settings, and end no turn of the lead', async () => {
  const { chat, talk, codex, processes } = codexAtWork({}, { TARQUEN_CODEX_IDLE_TTL_MS: '200' })
  const turn = chat({ message: 'gets help' })
  await turn.over()
  expect(turn.events()).toContainEqual({
    type: 'codex_helpers',
    updates: [expect.objectContaining({ status: 'starting', task: 'Look around' })],
  })
  expect(JSON.stringify(turn.events())).not.toContain('The helper talks.')
  const resume = sessionOf(turn.events())
  expect(await talk({ message: 'hello', speedMode: 'fast', resume }), 'a copy of the thread').not.toBe(resume)
  expect(codex.asked('thread/fork')?.threadId).toBe(resume)
  expect(processes()).toHaveLength(2)
  codex.finishHelpers()
  await soon(() => expect(processes(), 'all is quiet').toEqual([]))
})

test('a goal that is reached after the reply is told to the window and written into the chat', async () => {
  const recorded = vi.fn(
    async (_projectId: string, _threadId: string, _goals: readonly CodexThreadGoal[]) => {},
  )
  const neighbours = { ...noEngineNeighbours, threads: { recordChatGoalUpdates: recorded } }
  const { chat, heard } = codexAtWork({ neighbours })
  const turn = chat({ message: 'has a goal', projectId: 'p1' })
  await turn.heard('codex_goal')
  await soon(() => expect(heard.at(-1)?.type).toBe('codex-goal-status'))
  const goal = expect.objectContaining({ objective: 'Ship it', status: 'complete', provider: 'codex' })
  expect(heard.at(-1)).toEqual({ type: 'codex-goal-status', threadId: 't1', data: goal })
  expect(recorded.mock.calls).toEqual([['p1', 't1', [goal]]])
})

test('Codex pursues a goal after its reply for as long as it takes, and can be stopped', async () => {
  const { chat, talk, codex, ownership, page, processes } = codexAtWork(
    {},
    { TARQUEN_CODEX_IDLE_TTL_MS: '100' },
  )
  const pursuit = () => ownership.state(page.id, 't1').pursuit
  const turn = chat({ message: 'pursues a goal' })
  await turn.over()
  await soon(() => expect(pursuit()).toBe(turn.requestId))
  await sleep(500)
  expect(processes(), 'long after it would have been idle').toHaveLength(1)

  turn.stop('system')
  await sleep(200)
  expect(pursuit(), 'where a page takes the reply for one that was cut off').toBe(turn.requestId)
  turn.stop('user')
  await soon(() => expect(pursuit()).toBeUndefined())
  expect(codex.methods().slice(-2)).toEqual(['thread/goal/set', 'turn/interrupt'])
  await talk({ message: 'hello', resume: sessionOf(turn.events()) })
  await soon(() => expect(processes()).toEqual([]))
})

test('what Codex asks while it pursues a goal is asked again once the page has been loaded anew', async () => {
  const { chat, tarquen, heard } = codexAtWork()
  await chat({ message: 'pursues a goal: runs ls' }).over()
  const asked = () => heard.filter(({ type }) => type === 'codex-approval')
  await soon(() => expect(asked()).toHaveLength(1))
  await tarquen.repeatCodexApprovals()
  expect(asked()).toEqual([asked()[0], asked()[0]])
})

test('a step that ends after its reply is news to the chat', async () => {
  const { chat, heard } = codexAtWork()
  await chat({ message: 'leaves a server running' }).over()
  await soon(() => expect(heard.at(-1)?.type).toBe('late-result'))
  expect(heard.at(-1)).toMatchObject({ threadId: 't1', data: { tool_use_id: 'call_3' } })
})

test('settings that came with a folder stay out of Codex where the person doesn’t trust it', async () => {
  const { talk, codex, home, project } = codexAtWork({ isTrusted: false })
  mkdirSync(join(project, '.codex/rules'), { recursive: true })
  mkdirSync(join(home, '.codex'))
  writeFileSync(join(home, '.codex/config.toml'), 'sandbox_mode = "workspace-write"\n')
  await talk({ message: 'Hello' })
  const args = codex.asked('start')?.args
  for (const folder of [project, dirname(project)])
    expect(args).toContainEqual(expect.stringContaining(`"${folder}"={trust_level="untrusted"}`))
  // The person's own settings still hold.
  expect(args).toContain('approval_policy="on-request"')
  expect(args).not.toContainEqual(expect.stringContaining('sandbox_mode'))
})

test('a folder’s notes, which Codex leaves out where the person doesn’t trust it, come with one message of each chat', async () => {
  const { talk, needs, codex, project } = codexAtWork()
  mkdirSync(join(project, '.codex/rules'), { recursive: true })
  writeFileSync(join(project, 'AGENTS.md'), 'Speak of the sun.\n')
  const early = await talk({ message: 'Hello' })
  needs.folderTrust.isTrusted = async () => false
  await talk({ message: 'Hello', resume: early })
  await talk({ message: 'Hello', resume: early })
  const late = await talk({ message: 'Hello' })
  // For another model, another process takes up the thread.
  await talk({ message: 'Hello', resume: late, model: 'gpt-6-luna' })
  const inputs = codex.messages().filter(({ method }) => method === 'turn/start')
  const hasNotes = inputs.map(({ params }) => /Speak of the sun\..*Hello/.test(JSON.stringify(params)))
  expect(hasNotes).toEqual([false, true, false, true, false])
})

test('once the person trusts the folder, a new Codex has git run the repository’s programs', async () => {
  const { talk, needs, codex } = codexAtWork({ isTrusted: false })
  needs.folderTrust.gitEnv = async () => NO_GIT_STATUS
  const resume = await talk({ message: 'Hello' })
  await talk({ message: 'Hello', resume })
  needs.folderTrust.gitEnv = async () => ({})
  await talk({ message: 'Hello', resume })
  expect(codex.methods().filter(method => method === 'start')).toHaveLength(2)
})
