import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import { createFakeMain, type EngineTurn } from '../../../../test/page/fakeMain'
import { sleep } from '../../../lib/base/async/sleep'
import type { Attachment, Message, Thread } from '../../../types'
import type { SendOptions } from './chatState'
import { createChats } from './createChats'

let main: ReturnType<typeof createFakeMain>
let opened: ReturnType<typeof createChats>[]
beforeEach(() => {
  vi.useFakeTimers()
  main = createFakeMain()
  opened = []
})
afterEach(() => {
  for (const chats of opened) chats.close()
  vi.useRealTimers()
})

const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

async function openWindow(windowId = 1, bridge: Partial<Bridge> = {}) {
  const usual = main.openWindow(windowId)
  const needs = { ...usual, bridge: { ...usual.bridge, ...bridge } }
  const chats = createChats(needs)
  opened.push(chats)
  await chats.loadThreads('p')
  const read = () => {
    const messages = chats.state.getState().messagesByThread.t ?? []
    const reply = chats.replies.getState().t
    return messages.map(message => (message.id === reply?.id ? reply : message))
  }
  return {
    ...chats,
    needs,
    ask: (text: string, options = {}) => chats.send(text, [], 'p', 't', options),
    messages: read,
    texts: () => read().map(({ text }) => text),
    isRunning: () => chats.state.getState().runningThreads.has('t'),
  }
}

const engine = (index = -1): EngineTurn => main.turns.at(index)!
const text = (content: string) => ({ type: 'text_delta', content, index: 0 }) as const
const saved = () => main.saved.get('t')?.messages.map(({ text }) => text)
const savedChat = (...messages: Partial<Message>[]): Thread => ({
  id: 't',
  projectId: 'p',
  title: 'Older chat',
  createdAt: 1,
  updatedAt: 1,
  backend: 'claude',
  messages: messages.map((message, index) => ({ id: `m${index}`, role: 'user', createdAt: 1, ...message })),
})
const drafts = () => [...main.disk.drafts.keys()]

test('a question in a long chat goes through its messages a few times, and not once for each of them', async () => {
  const count = 500
  const chat = savedChat(...Array.from({ length: count }, () => ({ text: 'Hello' })))
  main.saved.set('t', structuredClone(chat))
  let looks = 0
  for (const message of chat.messages) Object.defineProperty(message, 'pending', { get: () => void looks++ })
  const { loadThread } = main.openWindow(1).bridge
  const window = await openWindow(1, {
    loadThread: async (...chatIds) => (await loadThread!(...chatIds)) && chat,
  })
  await window.loadThreadIntoWindow('p', 't')
  looks = 0
  const answer = window.ask('Who are you?')
  await wait()
  engine().say(text('A gardener.'))
  engine().end()
  await answer
  await wait()
  expect(saved()?.slice(count)).toEqual(['Who are you?', 'A gardener.'])
  expect(looks).toBeLessThan(100 * count)
})

test('a question is answered, shown once and saved', async () => {
  const window = await openWindow()
  const answer = window.ask('Who are you?')
  await wait()
  expect(window.texts()).toEqual(['Who are you?', ''])
  expect(saved()).toEqual(['Who are you?', ''])

  engine().say({ type: 'system_init', session_id: 's1' })
  engine().say(text('Hello'))
  engine().say(text(' there'))
  await wait(16)
  expect(window.texts()).toEqual(['Who are you?', 'Hello there'])

  engine().say({ type: 'result', result: 'Hello there', duration_ms: 5 })
  engine().end()
  expect(await answer).toBe('Hello there')
  await wait()
  expect(saved()).toEqual(['Who are you?', 'Hello there'])
  expect(window.messages()[1]).toMatchObject({ pending: false, turnOutcome: 'done', durationMs: 5 })
  expect(main.saved.get('t')).toMatchObject({ title: 'Who are you?', sessionId: 's1' })
  expect(drafts()).toEqual([])

  void window.ask('And now?')
  await wait()
  expect(engine()).toMatchObject({ message: 'And now?', resume: 's1' })
})

test('streamed text leaves the list of messages as it is', async () => {
  const window = await openWindow()
  void window.ask('Go')
  await wait(20)
  const { messagesByThread } = window.state.getState()
  let frames = 0
  window.replies.subscribe(() => frames++)
  for (let word = 0; word < 1000; word++) engine().say(text('word '))
  await wait(16)
  expect(frames).toBe(1)
  expect(window.state.getState().messagesByThread).toBe(messagesByThread)
})

test('an engine that ignores Stop is left behind after four seconds, and the chat goes on', async () => {
  const window = await openWindow()
  const answer = window.ask('Go')
  window.stopThread('t')
  expect(main.turns).toEqual([])
  await wait()
  expect(engine().stoppedBy).toBe('user')
  engine().say(text('Half a'))
  await wait(3900)
  expect(window.isRunning()).toBe(true)
  await wait(100)
  expect(await answer).toBe('Half a\n\n[stopped by user]')
  expect(window.messages()[1]).toMatchObject({ turnOutcome: 'stopped' })
  engine().end()

  // The engine is still busy with the turn that it didn't stop.
  const next = window.ask('Again')
  await wait()
  engine().fail('codex is already running a turn')
  await wait(500)
  engine().say({ type: 'result', result: 'Yes?' })
  engine().end()
  expect(await next).toBe('Yes?')
})

test('a stop also ends a turn whose files never get ready, and no engine hears of it later', async () => {
  let getReady = (_files: Attachment[]) => {}
  const prepareAttachments = () => new Promise<Attachment[]>(resolve => (getReady = resolve))
  const window = await openWindow(1, { prepareAttachments })
  const file = { path: '/gone/plan.txt', name: 'plan.txt', mimeType: 'text/plain', source: 'file' }
  const answer = window.send('Read this', [file], 'p', 't')
  await wait()
  window.stopThread('t')
  await wait(4000)
  expect(await answer).toBe('[stopped by user]')
  expect(window.isRunning()).toBe(false)
  getReady([file])
  await wait()
  expect(main.turns).toEqual([])
})

test('a failure is told in the reply, unless nothing reached an engine', async () => {
  const window = await openWindow()
  const answer = window.ask('Go')
  await wait()
  engine().say(text('Let me'))
  engine().fail('Claude could not finish. Try again, or pick another model.')
  expect(await answer).toBe('Let me\n\nClaude could not finish. Try again, or pick another model.')
  expect(window.messages()[1]).toMatchObject({ turnOutcome: 'failed' })
  await wait()
  expect(window.state.getState().threadsByProject.p).toMatchObject([{ id: 't', lastTurn: 'failed' }])

  const called = window.ask('Too late', { dispatchSignal: AbortSignal.abort() })
  await expect(called).rejects.toThrow('[stopped] The request was cancelled before dispatch.')
  expect(main.turns).toHaveLength(1)
  expect(window.texts()).toHaveLength(2)
  expect(window.isRunning()).toBe(false)
})

test('what is written meanwhile waits, and goes out as one message', async () => {
  const window = await openWindow()
  void window.ask('First')
  await wait()
  await window.ask('queue this')
  await window.ask('and this')
  expect(window.state.getState().queuedByThread.t).toHaveLength(2)
  await window.steerQueuedFollowUps('t')
  expect(window.state.getState().queuedByThread.t).toHaveLength(2)

  engine().end()
  await wait()
  expect(engine().message).toBe('queue this\n\nand this')
  expect(window.state.getState().queuedByThread).toEqual({})

  await window.ask('Look left')
  await window.steerQueuedFollowUps('t')
  expect(main.turns).toHaveLength(2)
  expect(window.texts().at(-1)).toBe('Look left')

  await window.ask('/goal Ripe grapes')
  await window.steerQueuedFollowUps('t')
  expect(window.state.getState().messagesByThread.t?.at(-1)?.commandCard?.objective).toBe('Ripe grapes')
})

const CUT_OFF =
  'The first half\n\n[interrupted: app refreshed while this turn was running. Retry to continue.]'

/** A window whose page was loaded again while it streamed "The first half" of an answer. */
async function reloadedWindow(options: SendOptions = {}) {
  main.saved.set('t', savedChat({ text: 'Old question' }, { role: 'assistant', text: 'Old answer' }))
  const before = await openWindow()
  void before.ask('Long one', options)
  await wait(20)
  expect(saved()).toEqual(['Old question', 'Old answer', 'Long one', ''])
  void before.ask('And then?', { isFromComposer: true })
  engine().say(text('The first half'))
  before.needs.page.dispatchEvent(new Event('pagehide'))
  before.close()
  const window = await openWindow()
  window.showThread('p', 't')
  await wait()
  return window
}

test('a reload in the middle of a reply keeps its text and stops the engine', async () => {
  const window = await reloadedWindow()
  expect(window.texts()).toEqual(['Old question', 'Old answer', 'Long one', CUT_OFF])
  await wait(1300)
  expect(engine().stoppedBy).toBe('system')
  expect(window.messages()[3]).toMatchObject({
    text: CUT_OFF,
    pending: false,
    receipt: {
      schema: 'tarquen.interrupted_turn_receipt.v1',
      status: 'interrupted',
      prompt: 'Long one',
      path: '/receipts/1.json',
    },
  })
  expect(main.saved.get('t')!.messages).toEqual(window.messages())

  void window.ask('Once more')
  await wait()
  engine().end()
  await wait()
  expect(engine().message).toBe('Once more')
  await window.sendQueuedNow('t')
  await wait(1000)
  expect(engine().message).toBe('And then?')
  engine().end()
  await wait()
  expect(drafts()).toEqual([])
})

test('no file holds what the model on this computer was asked before a reload', async () => {
  const window = await reloadedWindow({ targetBackend: 'home' })
  await wait(1300)
  expect(window.messages()[3]?.receipt).toMatchObject({ status: 'interrupted' })
  expect(window.messages()[3]?.receipt?.path).toBeUndefined()
})

test('a reply that a reload has cut off can be asked for again at once', async () => {
  const window = await reloadedWindow()
  void window.handleReceiptAction('t', window.messages()[3]!.id, 'retry')
  await wait()
  expect(engine(0).stoppedBy).toBe('system')
  expect(window.messages()[3]).toMatchObject({ receipt: { status: 'interrupted' } })
  expect(engine().message).toBe('Long one')
  expect(window.texts()).toHaveLength(6)
})

const failToSave = async () => Promise.reject(new Error('EIO'))

test.each([
  ['its draft is lost', {}, () => main.disk.drafts.clear()],
  ['only its draft has it', { saveThread: failToSave }, () => {}],
])('the session of a first turn that was cut off goes on when %s', async (_, bridge, lose) => {
  const before = await openWindow(1, bridge)
  void before.ask('Remember 7')
  await wait()
  engine().say({ type: 'system_init', session_id: 's1' })
  await wait()
  before.close()
  await wait(3000)
  lose()
  main = createFakeMain(main.disk)
  const window = await openWindow()
  await wait(1300)
  void window.ask('Which number?')
  await wait()
  expect(engine()).toMatchObject({ message: 'Which number?', resume: 's1' })
})

test("an earlier version's draft is taken over", async () => {
  main.storage.set(
    'tarquen:active-turn-draft:v1',
    JSON.stringify({
      projectId: 'p',
      threadId: 't',
      origin: 'voice',
      messages: [
        { id: 'a', role: 'assistant', text: 'So far', pending: true, origin: 'voice', toolCalls: [] },
      ],
      updatedAt: Date.now() - 1000,
    }),
  )
  const window = await openWindow()
  await wait(1300)
  expect([[...main.storage], drafts()]).toEqual([[], []])
  expect(main.saved.get('t')!.messages[0]).toMatchObject({
    pending: false,
    statusLabel: 'voice interrupted',
    receipt: { source: 'voice_active_turn_draft' },
  })
  expect(window.state.getState().runningThreads.size).toBe(0)
})

test('a chat is read-only beside the window that works in it, and fresh once that window has left', async () => {
  const [first, second] = [await openWindow(1), await openWindow(2)]
  const leave = first.showThread('p', 't')
  void first.ask('Go')
  await wait()
  second.showThread('p', 't')
  await wait(5000)
  expect(second.state.getState().windowStateByThread.t!.editable).toBe(false)
  await expect(second.ask('Me too')).rejects.toThrow('This chat is open in another Nuvro window.')
  expect(second.messages()[1]).toMatchObject({ pending: true })

  engine().say({ type: 'result', result: 'Done.' })
  engine().end()
  await wait()
  leave()
  await wait()
  expect(second.state.getState().windowStateByThread.t!.editable).toBe(true)
  expect(second.texts()).toEqual(['Go', 'Done.'])
})

test('a second window reads along while the reply grows', async () => {
  main.saved.set('t', savedChat({ text: 'Old question' }))
  const [first, second] = [await openWindow(1), await openWindow(2)]
  second.showThread('p', 't')
  await wait()
  void first.ask('Go')
  await wait()
  engine().say(text('One, '))
  // The computer is busy while that is handed over.
  vi.spyOn(performance, 'now').mockReturnValueOnce(0).mockReturnValueOnce(50)
  await wait(300)
  expect(second.texts()).toEqual(['Old question', 'Go', 'One, '])
  engine().say(text('two'))
  await wait(300)
  expect(second.texts()).toEqual(['Old question', 'Go', 'One, two'])
})

test('a window that reads along reads a chat that takes long once at a time', async () => {
  main.saved.set('t', savedChat({ text: 'Old question' }))
  const { loadThread } = main.openWindow(2).bridge
  let [reading, most] = [0, 0]
  const first = await openWindow(1)
  const second = await openWindow(2, {
    async loadThread(...chat) {
      most = Math.max(most, ++reading)
      await sleep(2000)
      reading--
      return loadThread!(...chat)
    },
  })
  second.showThread('p', 't')
  await wait(2000)
  void first.ask('Go')
  for (const word of ['It ', 'grows ', 'and ', 'grows.']) {
    await wait(300)
    engine().say(text(word))
  }
  await wait(10_000)
  expect(second.texts()).toEqual(['Old question', 'Go', 'It grows and grows.'])
  expect(most).toBe(1)
})

test('a picture that comes while another window goes on with the chat waits, says so, and costs nothing', async () => {
  main.saved.set('t', savedChat({ text: 'Old question' }, { role: 'assistant', text: 'Old answer' }))
  let draw = () => {}
  const generateVisualSummary = () =>
    new Promise<{ ok: true }>(resolve => {
      draw = () => resolve({ ok: true })
    })
  const [first, second] = [await openWindow(1, { generateVisualSummary }), await openWindow(2)]
  await first.loadThreadIntoWindow('p', 't')
  void first.requestVisualSummary('t', 'm1')
  const leave = second.showThread('p', 't')
  void second.ask('Go')
  await wait()
  draw()
  await wait()
  expect(first.state.getState().saveFailures.t).toContain('Another window works in this chat.')
  engine().say({ type: 'result', result: 'Done.' })
  engine().end()
  await wait(20_000)
  leave()
  await wait(20_000)
  expect(first.state.getState().saveFailures).toEqual({})
  expect(saved()).toEqual(['Old question', 'Old answer', 'Go', 'Done.'])
  expect(main.saved.get('t')!.messages[1]!.visualSummary).toEqual({ status: 'done' })
})

test('a deleted chat is gone from every window, and a later one with its id begins anew', async () => {
  main.saved.set('t', { ...savedChat({ text: 'My secret' }), sessionId: 's1' })
  const [first, second] = [await openWindow(1), await openWindow(2)]
  second.showThread('p', 't')
  void first.ask('Go')
  await wait()
  await first.needs.bridge.deleteThread('p', 't')
  engine().say({ type: 'result', result: 'Done.' })
  engine().end()
  await wait(60_000)
  expect(main.saved.size).toBe(0)
  for (const { state, messages } of [first, second])
    expect([messages(), state.getState().threadsByProject.p]).toEqual([[], []])

  expect(await second.ensureThread('p', 't', { title: 'Fern', context: {} })).toBe('made')
  void second.ask('Hello')
  await wait()
  expect(saved()).toEqual(['Hello', ''])
  expect(engine().resume).toBeFalsy()
})

test('a chat keeps its name and date where its project was never listed', async () => {
  main.saved.set('t', { ...savedChat({ text: 'Old question' }), projectId: 'q', title: 'Budget' })
  const window = await openWindow()
  void window.send('Go', [], 'q', 't')
  await wait()
  engine().end()
  await wait()
  expect(main.saved.get('t')).toMatchObject({ title: 'Budget', createdAt: 1, messages: [{}, {}, {}] })
})

test('a goal stops with its chat, also where the page has never shown it', async () => {
  const before = await openWindow()
  void before.ask('Go')
  await wait()
  engine().goOn()
  await wait()
  before.close()
  const reloaded = await openWindow()
  reloaded.stopThread('t', 'user')
  await wait()
  expect(engine().stoppedBy).toBe('user')
  await reloaded.startOver('p', 't', { title: 'Calendar', context: {} })
  await wait()
  expect(engine().stoppedBy).toBe('new_chat')
})

test('another window ends the reply of one that was closed', async () => {
  const [first] = [await openWindow(1), await openWindow(2)]
  void first.ask('Go')
  await wait()
  engine().say(text('One, '))
  await wait(300)
  first.close()
  main.closeWindow(1)
  await wait(1300)
  expect(main.saved.get('t')!.messages[1]).toMatchObject({ pending: false, receipt: { final: 'One,' } })
})

test('a window that came late to a reply that was cut off does not save it without its words', async () => {
  const before = await openWindow()
  void before.ask('Go')
  await wait()
  engine().say(text('So far'))
  await wait(300)
  await main.quit()
  before.close()
  main = createFakeMain(main.kill())
  await openWindow(1)
  const { takeCutOffTurns } = main.openWindow(2).bridge
  const late = await openWindow(2, {
    async takeCutOffTurns(key) {
      if (key) await sleep(2000)
      return takeCutOffTurns!(key)
    },
  })
  // The first window ends the reply while this one is still reading the chat.
  await Promise.all([late.loadThreadIntoWindow('p', 't'), wait(2000)])
  void late.readThread('p', 't')
  await wait(10_000)
  expect(saved()).toEqual(['Go', expect.stringContaining('So far')])
  expect(late.texts()).toEqual(saved())
})

test('after a start with two windows what waits is in both, and goes out once', async () => {
  const before = await openWindow()
  void before.ask('Go')
  await wait()
  void before.ask('And then?')
  await wait()
  before.close()
  main = createFakeMain(main.disk)
  const [first, second] = [await openWindow(1), await openWindow(2)]
  await wait(5000)
  const waiting = () => [first, second].map(({ state }) => state.getState().queuedByThread.t?.length)
  expect(waiting()).toEqual([1, 1])
  void second.sendQueuedNow('t')
  await first.sendQueuedNow('t')
  await wait()
  expect(main.turns.map(({ message }) => message)).toEqual(['And then?'])
  expect(waiting()).toEqual([undefined, undefined])
})

test('messages that the main process writes find their place', async () => {
  main.saved.set('t', savedChat({ text: 'Old question' }, { role: 'assistant', text: 'Working on it' }))
  const window = await openWindow()
  const push = (message: Partial<Message>, how = {}) =>
    main.push({
      type: 'thread-message',
      projectId: 'p',
      threadId: 't',
      thread: savedChat(),
      message: { id: 'm1', role: 'assistant', createdAt: 2, ...message },
      ...how,
    })
  push({ id: 'new', text: 'News' })
  await wait()
  expect(window.texts()).toEqual(['Old question', 'Working on it', 'News'])
  push({ text: 'Ignored' })
  push({ text: 'Done' }, { upsert: true, moveToEnd: true, removeIds: ['m0'] })
  await wait()
  expect(window.texts()).toEqual(['News', 'Done'])
})

test('an approval is asked for until it is answered or its turn ends', async () => {
  const window = await openWindow()
  const approval = {
    id: 'a',
    requestId: 'r',
    threadId: 't',
    title: '',
    reason: '',
    detail: '',
    canApprove: true,
  }
  const ask = (change = {}) =>
    main.push({ type: 'codex-approval', requestId: 'r', threadId: 't', data: { ...approval, ...change } })
  ask()
  ask({ id: 'b' })
  ask({ resolved: true })
  expect(window.state.getState().codexApprovals).toEqual([{ ...approval, id: 'b' }])
  main.push({ type: 'end', requestId: 'r' })
  expect(window.state.getState().codexApprovals).toEqual([])
})

test('a draft that cannot be written stops no turn, and is told until it can', async () => {
  const write = vi.spyOn(main.disk.drafts, 'set').mockImplementation(() => {
    throw new Error('ENOSPC: no space left on device, write')
  })
  const window = await openWindow()
  const failure = () => window.state.getState().draftFailure
  const answer = window.ask('Go')
  await wait(3000)
  expect(failure()).toContain('the disk is full')
  write.mockRestore()
  engine().say({ type: 'result', result: 'Done.' })
  engine().end()
  expect(await answer).toBe('Done.')
  await wait(5000)
  expect(failure()).toBe('')
})

test('a turn in a long chat sends and gets back what it has changed, and not the chat', async () => {
  main.saved.set('t', savedChat(...Array.from({ length: 500 }, () => ({ text: 'Said before' }))))
  const { saveThread } = main.openWindow(1).bridge
  const crossing: unknown[] = []
  const window = await openWindow(1, {
    async saveThread(thread) {
      const heard = await saveThread(thread)
      crossing.push(thread, heard)
      return heard
    },
  })
  await window.loadThreadIntoWindow('p', 't')
  const answer = window.ask('New')
  await wait()
  engine().say({ type: 'system_init', session_id: 's1' })
  engine().say({ type: 'result', result: 'Done.' })
  engine().end()
  await answer
  await wait()
  expect(crossing.length).toBeGreaterThan(0)
  expect(JSON.stringify(crossing)).not.toContain('Said before')
  expect(saved()?.slice(498)).toEqual(['Said before', 'Said before', 'New', 'Done.'])
})

/** A window in which one question was answered while nothing could be saved. */
async function windowOnFullDisk() {
  const disk = { isFull: true }
  const { saveThread } = main.openWindow(1).bridge
  const window = await openWindow(1, {
    async saveThread(thread) {
      if (disk.isFull) throw new Error('ENOSPC: no space left on device, write')
      return saveThread(thread)
    },
  })
  const failure = () => window.state.getState().saveFailures.t
  void window.ask('Go')
  await wait()
  expect(failure()).toContain('the disk is full')
  engine().say({ type: 'result', result: 'Done.' })
  engine().end()
  await wait(60_000)
  return { window, disk, failure }
}

test('a full disk is told, and the chat is kept until it can be saved', async () => {
  const { window, disk, failure } = await windowOnFullDisk()
  await window.loadThreads('p')
  expect(window.state.getState().threadsByProject.p).toMatchObject([{ title: 'Go' }])
  expect(failure()).toContain('the disk is full')

  disk.isFull = false
  await wait(5000)
  expect(saved()).toEqual(['Go', 'Done.'])
  expect(failure()).toBeUndefined()
  expect(drafts()).toEqual([])
})

test('a chat that was deleted before it could be saved stays away', async () => {
  const { window, disk } = await windowOnFullDisk()
  window.forget('p', 't')
  disk.isFull = false
  await wait(60_000)
  await window.loadThreads('p')
  expect([saved(), drafts(), window.state.getState().threadsByProject.p]).toEqual([undefined, [], []])
})

test('a chat that cannot be read is not written over', async () => {
  const window = await openWindow(1, {
    async loadThread() {
      throw new Error('Unexpected end of JSON input')
    },
  })
  await expect(window.ask('Go')).rejects.toThrow('This chat could not be read.')
  expect(main.saved.size).toBe(0)
  expect(window.isRunning()).toBe(false)
})
