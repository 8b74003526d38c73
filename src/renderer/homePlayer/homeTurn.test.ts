import { expect, onTestFinished, test, vi } from 'vitest'
import type { Bridge } from '../../../bridge/page'
import { createFakeMain } from '../../../test/page/fakeMain'
import type { Attachment, Backend, NuvroContext, TarquenEvent } from '../../types'
import { chatHooks } from '../chat/chatHooks'
import { resumeTurn } from '../chat/commands/handOver'
import { type Chats, createChats } from '../chat/model'
import type { Workbench } from '../frame'
import { redraftHomeReply, takeHomeMessage } from './homeTurn'

const words = (content: string) => ({ type: 'text_delta', content, index: 0 }) as const
const draftFor = (id: string, more = {}) =>
  ({ type: 'home_draft', id, to: id, subject: 'Beans', ...more }) as const
const stopped = { type: 'result', result: '[stopped by user]' } as const

function homeChat(context?: NuvroContext, backend: Backend = 'home') {
  const main = createFakeMain()
  const chats: Chats = createChats({
    ...main.openWindow(1),
    hooks: () => [
      { takeMessage: message => takeHomeMessage(chats, message) },
      { takeMessage: async () => 'Taken by another area' },
    ],
  })
  onTestFinished(chats.close)
  const threadId = chats.newThread('p', context, [], { engine: { backend } })
  const messages = () => chats.state.getState().messagesByThread[threadId]!
  async function answered(begin: () => Promise<string>, events: TarquenEvent[]) {
    const number = main.turns.length
    const answer = begin()
    const turn = await vi.waitUntil(() => main.turns[number])
    events.forEach(turn.say)
    turn.end()
    return answer
  }
  return {
    main,
    messages,
    attach: (name: string) => chats.send('', [{ name } as Attachment], 'p', threadId),
    ask: (text: string, ...events: TarquenEvent[]) =>
      answered(() => chats.send(text, [], 'p', threadId), events),
    redraft: (mail: string, ...events: TarquenEvent[]) =>
      answered(() => redraftHomeReply(chats, 'p', threadId, messages()[1]!.id, mail), events),
  }
}

test.each([
  [[], 'No answer came back.'],
  [[stopped], 'Stopped before I had an answer.'],
  [[draftFor('ana'), words('Dear'), stopped], 'Dear\n\nStopped here.'],
])('a turn that doesn’t get to its end says so, and leaves no draft: %#', async (events, text) => {
  const { ask, messages } = homeChat()
  expect(await ask('Reply to Ana', ...events)).toBe(text)
  expect(messages()[1]?.meta?.homeDraft).toBeUndefined()
})

test('a chat with Olni is answered by him, whatever engine it began with', async () => {
  const { main, ask } = homeChat({ teamMember: 'home-player' }, 'claude')
  expect(await ask('My debts', words('Here'))).toBe('Here')
  expect(JSON.parse(main.turns[0]!.message)).toEqual({ messages: [{ role: 'user', content: 'My debts' }] })
})

test('an engine with which the chat goes on reads nothing of what was said to the model on this computer', async () => {
  const main = createFakeMain()
  const chats = createChats({
    ...main.openWindow(1),
    hooks: () => [
      { writePrompt: async ({ history }) => ({ text: history.map(({ text }) => text).join(' ') }) },
    ],
  })
  onTestFinished(chats.close)
  const threadId = chats.newThread('p', { teamMember: 'ada' })
  const engines: Backend[] = ['claude', 'home', 'claude']
  for (const [index, targetBackend] of engines.entries()) {
    const answer = chats.send(`question${index}`, [], 'p', threadId, { targetBackend })
    const turn = await vi.waitUntil(() => main.turns[index])
    turn.say(words(`answer${index}`))
    turn.end()
    await answer
  }
  expect(main.turns[2]?.message).toBe('question0 answer0')
  expect(chats.state.getState().messagesByThread[threadId]).toHaveLength(6)
})

test('what was said to the model on this computer stays there, also when the next message goes to an engine at once', async () => {
  const main = createFakeMain()
  const appendProjectNuvroLog = vi.fn<Bridge['appendProjectNuvroLog']>()
  const chats: Chats = createChats({
    ...main.openWindow(1),
    hooks: () => [{ turnSaved: turn => chatHooks(workbench).turnSaved!(turn) }],
  })
  onTestFinished(chats.close)
  const projects = { find: () => ({ path: '/garden' }) }
  const workbench = { bridge: { appendProjectNuvroLog }, chats, projects } as unknown as Workbench
  const threadId = chats.newThread('p', { teamMember: 'ada', deskKey: 't_member_ada' })
  const answers = [
    chats.send('My debts', [], 'p', threadId, { targetBackend: 'home' }),
    chats.send('My rent', [], 'p', threadId, { targetBackend: 'home' }),
    chats.send('Plant beans', [], 'p', threadId, { targetBackend: 'claude' }),
    chats.send('My will', [], 'p', threadId, { targetBackend: 'home' }),
  ]
  for (const index of [0, 1, 2, 3]) {
    const turn = await vi.waitUntil(() => main.turns[index])
    // Its title is what the person said first.
    await chats.loadThreads('p')
    // The person may want what waits to reach the running turn.
    if (index === 2) await chats.steerQueuedFollowUps(threadId)
    turn.say(words('Done'))
    turn.end()
  }
  await Promise.all(answers)
  await vi.waitUntil(() => appendProjectNuvroLog.mock.calls.length > 0)
  expect(appendProjectNuvroLog.mock.calls).toMatchObject([
    [{ userText: 'Plant beans', threadTitle: 'Plant beans' }],
  ])
})

test.each([
  ['retry', 'question0'],
  ['resume', 'Resume: question0'],
] as const)(
  'a %s asks the model on this computer, also in a chat that has moved to an engine',
  async (action, text) => {
    const main = createFakeMain()
    const chats: Chats = createChats({
      ...main.openWindow(1),
      hooks: () => [{ receiptActions: { resume: about => resumeTurn({ chats } as Workbench, about) } }],
    })
    onTestFinished(chats.close)
    const threadId = chats.newThread('p')
    for (const [place, targetBackend] of (['home', 'claude'] as const).entries()) {
      const answer = chats.send(`question${place}`, [], 'p', threadId, { targetBackend })
      ;(await vi.waitUntil(() => main.turns[place])).end()
      await answer
    }
    const messages = () => chats.state.getState().messagesByThread[threadId]!
    void chats.handleReceiptAction(threadId, messages()[1]!.id, action)
    await vi.waitUntil(() => main.turns[2])
    expect(messages()[4]).toMatchObject({ text, staysOnDevice: true })
  },
)

test('attachments alone are answered without the model', async () => {
  const { main, attach, messages } = homeChat()
  await attach('plan.pdf')
  expect(messages()).toMatchObject([{ text: 'plan.pdf', staysOnDevice: true }, {}])
  expect(main.turns).toEqual([])
})

test('a redraft takes the draft’s place, and never loses it', async () => {
  const { main, ask, redraft, messages } = homeChat()
  const options = [{ id: 'bo', to: 'Bo', subject: 'Peas' }]
  await ask('Reply', draftFor('ana', { options }), words('Dear Ana'))
  await ask('Thanks', words('Welcome'))

  await redraft('bo', draftFor('bo'), words('De'), stopped)
  expect(messages()[1]).toMatchObject({
    text: 'Dear Ana',
    meta: { homeDraft: { note: 'Redraft stopped. This is the earlier draft.' } },
  })
  await redraft('bo', draftFor('bo'), words('Dear Bo'))
  expect(JSON.parse(main.turns[3]!.message)).toEqual({
    messages: [{ role: 'user', content: 'Reply' }],
    draftTarget: 'bo',
  })
  expect(messages().map(({ text }) => text)).toEqual(['Reply', 'Dear Bo', 'Thanks', 'Welcome'])
  expect(messages()[1]?.meta?.homeDraft).toEqual({ id: 'bo', to: 'bo', subject: 'Beans', options })
})
