import { expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { createFakeMain } from '../../../../test/page/fakeMain'
import type { TaskProjectionTask } from '../../../types'
import { createChats } from '../../chat/model/createChats'
import type { Engines } from '../../engines'
import { createCommander } from './commander'

const project = { id: 'p', name: 'Garden', path: '/p' }

function commanderAtWork(stored: Record<string, string> = {}, hasCodex = true) {
  const main = createFakeMain()
  const usual = main.openWindow(1)
  if (!hasCodex) Object.assign(usual.bridge, { startCodexChat: undefined })
  const readiness = { claude: { ok: true, status: 'ok' }, codex: { ok: hasCodex } }
  const tasks: object[] = []
  const done = () => vi.fn().mockResolvedValue({ ok: true })
  const requests = {
    readTaskProjection: async () => ({ projection: { tasks: [...tasks] } }),
    delegateTask: vi.fn(async ({ title }) => {
      const number = tasks.length + 1
      const task = { id: `a${number}`, display_id: `TRQ-${number}`, title, status: 'open' }
      tasks.push(task)
      return { ok: true, task }
    }),
    claimTask: done(),
    noteTask: done(),
    readTeamCommanderSupervisor: done(),
    writeTeamCommanderSupervisor: done(),
    listReviewInboxItems: done(),
    getCompanyShapeStatus: vi.fn().mockRejectedValue(new Error('not available')),
    createActionIntentTicket: vi.fn().mockResolvedValue({ ok: true, ticket: 't' }),
    runTeamHubLoopOnce: done(),
    runTeamHubLoopCadence: done(),
    startTeamHubLoopDuration: done(),
    setTeamHubLoopControl: done(),
    stopTeamHubLoopDuration: vi.fn(async () => {
      const { length } = requests.startTeamHubLoopDuration.mock.calls
      return { ok: true, found: length > 0, stopped: length > 0 }
    }),
    unloadTeamHubLaunchAgent: done(),
  }
  const chats = createChats(usual)
  onTestFinished(chats.close)
  const { log, send, sendAgain, isAnswer, catchUp } = createCommander({
    bridge: { ...usual.bridge, ...requests } as unknown as Bridge,
    chats,
    engines: {
      state: createStore(() => ({ defaults: { backend: 'claude' }, readiness })),
      checkReadiness: done(),
    } as unknown as Engines,
    panel: { setCommandNotice() {}, reloadTaskProjection: done() },
    stopChats(threadIds) {
      for (const threadId of threadIds) chats.stopThread(threadId)
    },
    storage: {
      read: key => stored[key] ?? null,
      write: (key, value) => void Object.assign(stored, { [key]: value }),
    },
    otherWindows: { postMessage() {}, onmessage: null },
    locks: pagesLocks(),
    followGmRoute: async () => undefined,
  })
  const turn = (number: number) => vi.waitUntil(() => main.turns[number])
  return {
    ...requests,
    main,
    chats,
    turn,
    catchUp: () => catchUp(project),
    isAnswer: (text: string) => isAnswer(text, project, tasks as TaskProjectionTask[]),
    said: () => log.messagesOf('p').map(({ text }) => text),
    say: (text: string) => send(text, project),
    sendAgain: () => sendAgain(log.messagesOf('p').at(-1)!, project),
    last: () => log.messagesOf('p').at(-1)?.text,
    filed: () => requests.writeTeamCommanderSupervisor.mock.lastCall?.[0].supervisor,
    async reply(number: number, result: string) {
      const { say, end } = await turn(number)
      say({ type: 'result', result })
      end()
    },
  }
}

/** The locks of a page that has gone are free. */
function pagesLocks() {
  const held = new Set<string>()
  const request = async (name: string, _options: LockOptions, hold: (lock: object | null) => unknown) =>
    void hold(held.has(name) ? null : held.add(name))
  return { request } as unknown as LockManager
}

test('work is filed once, waits for a decision beside a sidecar, and ends with proof', async () => {
  const { main, say, reply, turn, last, filed, delegateTask, isAnswer } = commanderAtWork({
    'tarquen:team-commander-messages:v1': '{"p":[7,{"role":"user"}]}',
  })
  await Promise.all([say('fix the login page'), say('Fix the login page.')])
  expect([delegateTask.mock.calls.length, main.turns.length]).toEqual([1, 1])

  await reply(0, 'I need your approval to reset passwords.')
  expect((await turn(1)).message).toContain('Loop Supervisor sidecar lane for TRQ-1.')
  expect(filed()).toMatchObject({ nextDecision: 'ask', latestIntent: 'fix the login page' })

  expect(['approved', 'next', ''].map(isAnswer)).toEqual([true, false, false])
  await say('the second one')
  expect(await turn(2)).toMatchObject({
    threadId: 'task_p_a1',
    message: expect.stringContaining('the second one'),
  })
  await reply(2, 'Done: login works\nExact proof: 12 passed, 0 failed')
  await expect.poll(last).toMatch(/^The work finished with proof\.\nlogin works\nExact proof: 12 passed/)
  await expect
    .poll(filed)
    .toMatchObject({ nextDecision: 'next', blockers: [], activeChild: { state: 'proof-ready' } })

  await say('stop')
  expect(filed().nextDecision).toBe('stop')
  await say('next')
  expect(filed().nextDecision).toBe('next')
})

test('an order for something else becomes a task of its own, and the worker waits on', async () => {
  const { say, reply, turn, delegateTask, isAnswer } = commanderAtWork()
  await say('fix the login page')
  await reply(0, 'Reset passwords, or only send links?\nDecision: ask')
  await turn(1)
  await say('translate the docs to French')
  await reply(2, 'WORK')
  expect((await turn(3)).message).toContain('User input: translate the docs to French')
  expect(delegateTask).toHaveBeenCalledTimes(2)
  expect(isAnswer('only send links')).toBe(true)
})

test('an order is filed also while a worker goes on with an answer that it got in its own chat', async () => {
  const { chats, say, reply, turn, delegateTask } = commanderAtWork()
  await say('fix the login page')
  await reply(0, 'Reset passwords, or only send links?\nDecision: ask')
  await turn(1)
  void chats.send('Only send links', [], 'p', 'task_p_a1')
  await turn(2)
  await say('buy milk')
  expect(delegateTask).toHaveBeenCalledTimes(2)
})

test('a typed "next" lifts every hold, and nobody waits for an answer any more', async () => {
  const { say, reply, filed, turn, delegateTask } = commanderAtWork()
  await say('fix the login page')
  await reply(0, 'Reset passwords, or only send links?\nDecision: ask')
  await turn(1)
  await say('next')
  expect(filed()).toMatchObject({ nextDecision: 'next', activeChild: { state: 'stopped' } })
  await say('translate the docs to French')
  expect(delegateTask).toHaveBeenCalledTimes(2)
})

test('a typed "stop" ends the work that runs, and the loop that was to run until then', async () => {
  const { say, turn, last, main, stopTeamHubLoopDuration, setTeamHubLoopControl } = commanderAtWork()
  await say('fix the login page')
  await turn(0)
  await say('run until I say stop')
  expect(setTeamHubLoopControl.mock.lastCall?.[0]).toMatchObject({ action: 'resume' })
  await say('stop')
  expect(last()).toContain('duration loop stopped')
  expect(stopTeamHubLoopDuration).toHaveBeenCalledWith('/p')
  await expect.poll(() => main.turns[0]?.stoppedBy).toBeDefined()
})

test('"keep going" takes up what has just stopped, also while another worker waits', async () => {
  const { say, reply, turn, last } = commanderAtWork()
  await say('fix the login page')
  await reply(0, 'Reset passwords, or only send links?\nDecision: ask')
  await turn(1)
  await say('create a task to water the beans')
  const stopped = await turn(2)
  stopped.fail('Out of credits')
  await expect.poll(last).toMatch(/^The work stopped before finishing/)
  await say('keep going')
  expect((await turn(3)).threadId).toBe('task_p_a2')
})

test('a child whose engine breaks off is not taken at its word', async () => {
  const { say, turn, last } = commanderAtWork()
  await say('fix the login page')
  const child = await turn(0)
  child.say({ type: 'text_delta', content: 'Verified.', index: 0 })
  child.fail('Out of credits')
  await expect.poll(last).toMatch(/^The work stopped before finishing/)
})

test.each([
  ['a reload', []],
  ['a kill, which takes the newest lines along,', ['tarquen:team-commander-messages:v1']],
])('children that %s has cut off are reported as stopped, once, and picked up again', async (_how, lost) => {
  const stored: Record<string, string> = {}
  const before = commanderAtWork(stored)
  await before.say('fix the login page')
  await before.say('create a task to water the beans')
  await before.say('create a task to mow the lawn')
  await before.catchUp()
  expect(before.filed().nextDecision).toBe('wait')

  for (const key of lost) delete stored[key]
  const { catchUp, said, say, turn, filed, delegateTask } = commanderAtWork(stored)
  for (const title of ['fix the login page', 'water the beans', 'mow the lawn']) {
    const { task } = await delegateTask({ title })
    // The person has mown it meanwhile.
    Object.assign(task, { claimed_by: 'ana', status: title === 'mow the lawn' ? 'done' : 'open' })
  }
  await delegateTask({ title: 'weed the beds' })
  await Promise.all([catchUp(), catchUp()])
  expect(said().filter(text => text.includes('closed or reloaded'))).toHaveLength(3)
  expect(filed()).toMatchObject({ nextDecision: 'stop', activeChild: { state: 'stopped' } })
  await say('keep going')
  expect((await turn(0)).threadId).toBe('task_p_a2')
  await say('keep going')
  expect((await turn(1)).threadId).toBe('task_p_a1')
})

test('a line that a reload has cut off before its answer is told once, and sent again with one press', async () => {
  const stored = {}
  const { say: ask, turn } = commanderAtWork(stored)
  void ask('where are we?')
  await turn(0)

  const { catchUp, said, sendAgain, reply } = commanderAtWork(stored)
  await Promise.all([catchUp(), catchUp()])
  expect(said()).toEqual(['where are we?', expect.stringMatching(/cut off .*\n\n> where are we\?/)])
  await Promise.all([sendAgain(), reply(0, 'All quiet.')])
  await catchUp()
  expect(said().slice(1)).toEqual(['where are we?', 'All quiet.'])
})

test('an order isn’t lost with the worker that a reload has cut off while it read it', async () => {
  const stored = {}
  const { say, reply, turn } = commanderAtWork(stored)
  await say('fix the login page')
  await reply(0, 'Reset passwords, or only send links?\nDecision: ask')
  await turn(1)
  await say('translate the docs to French')
  await turn(2)

  const { catchUp, said } = commanderAtWork(stored)
  await catchUp()
  expect(said()).toContainEqual(expect.stringMatching(/cut off .*\n\n> translate the docs to French/))
})

test('talk that comes while another line is answered waits for its turn', async () => {
  const { say, reply, turn, main, last } = commanderAtWork()
  const both = [say('where are we?'), say('and yesterday?')]
  await turn(0)
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(main.turns).toHaveLength(1)
  await reply(0, 'All quiet.')
  await reply(1, 'Rain.')
  await Promise.all(both)
  expect(last()).toBe('Rain.')
})

test('talk is answered by the engine, and by the triage when that fails', async () => {
  const { say, reply, turn, last, delegateTask } = commanderAtWork()
  await Promise.all([say('where are we?'), reply(0, 'All quiet.')])
  const { message } = (await turn(0))!
  expect([last(), message]).toEqual(['All quiet.', expect.stringContaining('Open tasks: 0.')])
  expect(message.split('where are we?')).toHaveLength(2)
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  await Promise.all([say('thanks'), turn(1).then(({ fail }) => fail('offline'))])
  expect(last()).toMatch(/^I am here\. Keep talking/)
  expect(delegateTask).not.toHaveBeenCalled()
})

test('without Codex, another engine answers and works', async () => {
  const { say, reply, last } = commanderAtWork({}, false)
  await Promise.all([say('where are we?'), reply(0, 'All quiet.')])
  expect(last()).toBe('All quiet.')
  await say('fix the login page')
  await reply(1, 'Exact proof: 12 passed')
  await expect.poll(last).toMatch(/^The work finished with proof/)
})

test('an order that only the engine understands becomes work, in the person’s own words', async () => {
  const { say, reply, turn, delegateTask } = commanderAtWork()
  await Promise.all([say('the header is fine'), reply(0, 'Glad to hear it.')])
  await Promise.all([say('jetzt noch die Fußzeile'), reply(1, '**WORK**')])
  expect(delegateTask).toHaveBeenCalledOnce()
  expect((await turn(2)).message).toMatch(
    /Person: the header is fine\n.*User input: jetzt noch die Fußzeile/s,
  )
})

test.each([
  ['next', 'runTeamHubLoopOnce', { execute: false }, undefined],
  ['run 1 goal', 'runTeamHubLoopOnce', { execute: true }, 'team-hub-loop-execute'],
  ['run two goals', 'runTeamHubLoopCadence', { ticks: 2 }, 'team-hub-loop-execute'],
  ['run forever', 'startTeamHubLoopDuration', { mode: 'infinity' }, 'team-hub-loop-execute'],
  ['approve loop unload', 'unloadTeamHubLaunchAgent', {}, 'team-hub-launch-agent-unload'],
] as const)('"%s" sends %s, and nothing when it is not allowed', async (line, request, payload, scope) => {
  const commander = commanderAtWork()
  await commander.say(line)
  const [sent] = commander[request].mock.lastCall!
  expect(sent).toMatchObject({ projectPath: '/p', ...payload })
  expect(sent.confirmAutonomyPolicy?.scope).toBe(scope)
  commander.createActionIntentTicket.mockResolvedValue({ ok: false })
  await commander.say(line)
  expect(commander[request]).toHaveBeenCalledTimes(scope ? 1 : 2)
  expect(commander.last()).toContain('**Decision:**')
})
