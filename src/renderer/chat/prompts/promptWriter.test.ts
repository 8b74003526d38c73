import { expect, test, vi } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import { createFakeMain } from '../../../../test/page/fakeMain'
import { SESSION_LOST } from '../../../lib/chat/sharedTexts'
import type { Message } from '../../../types'
import { createChats } from '../model/createChats'
import type { ChatHooks } from '../model/neighbours'
import { createPromptWriter } from './promptWriter'

/** What a room is told of loads with the first turn. */
const BUSY_MACHINE_MS = 10_000

const desk = 'GROWS BEANS. '.repeat(900)
const room: Message[] = Array.from({ length: 100 }, (_, index) => ({
  id: `m${index}`,
  role: index % 2 ? 'assistant' : 'user',
  text: `Row ${index}: ${'beans '.repeat(100)}`,
  createdAt: index,
}))

/** A teammate's chat of 100 messages, with stand-ins for its engines. */
async function roomAtWork() {
  const main = createFakeMain()
  main.saved.set('t', { id: 't', projectId: 'p', title: 'Ana', createdAt: 1, updatedAt: 1, messages: room })
  const usual = main.openWindow(1)
  const project = { id: 'p', name: 'Garden', path: '/p' }
  const bridge: Bridge = {
    ...usual.bridge,
    readProjectMemberDesk: async () => ({ content: desk, files: [], logs: [] }),
  }
  let writePrompt: ChatHooks['writePrompt']
  const desktop = { openDocPath: '' }
  const chats = createChats({
    ...usual,
    bridge,
    hooks: () => [
      { writePrompt: (...turn) => writePrompt!(...turn), openDocPath: async () => desktop.openDocPath },
    ],
  })
  const needs = {
    bridge,
    chats,
    projects: { find: () => project },
    engines: { state: { getState: () => ({ defaults: { backend: 'claude' } }) } },
  }
  const open = () => {
    writePrompt = createPromptWriter(needs as never, {
      read: key => main.storage.get(key) ?? null,
      write: (key, value) => void main.storage.set(key, value),
    })
  }
  open()

  /** Answers what the engine was sent. */
  async function talk(text: string, answer: string, session_id: string, options = {}) {
    const nuvroContext = { teamMember: 'ana' }
    const over = chats.send(text, [], 'p', 't', { nuvroContext, ...options })
    const turn = await vi.waitFor(() => {
      const turn = main.turns.at(-1)
      if (!turn?.message.endsWith(text)) throw new Error('Not yet.')
      return turn
    }, BUSY_MACHINE_MS)
    turn.say({ type: 'system_init', session_id })
    turn.say({ type: 'result', result: answer, session_id })
    turn.end()
    await over
    return turn
  }
  return { main, chats, talk, desktop, reopen: open }
}

test('a session is told what is new, and nothing twice, also after a restart', async () => {
  const { talk, reopen } = await roomAtWork()
  const first = await talk('Hello Ana', 'Hello!', 's1')
  expect(first.message).toContain(desk.trim().slice(0, 5000))
  expect(await talk('Thanks!', 'Welcome.', 's1')).toMatchObject({ message: 'Thanks!', resume: 's1' })
  reopen()
  expect((await talk('Bye!', 'Bye.', 's1')).message).toBe('Bye!')
})

test('a session hears once which document is open, and that it was closed', async () => {
  const { talk, desktop } = await roomAtWork()
  await talk('Hello Ana', 'Hello!', 's1')
  const heard = []
  for (const openDocPath of ['/p/plan.md', '/p/plan.md', '', '', '/p/plan.md']) {
    Object.assign(desktop, { openDocPath })
    const turn = await talk(`And ${heard.length}?`, 'Yes.', 's1')
    heard.push([turn.openDocPath, turn.message.includes('has closed the document')])
  }
  expect(heard).toEqual([
    ['/p/plan.md', false],
    [undefined, false],
    [undefined, true],
    [undefined, false],
    ['/p/plan.md', false],
  ])
})

test('a session outlives a plan and another engine’s turn, and hears of both', async () => {
  const { talk } = await roomAtWork()
  await talk('Hello Ana', 'Hello!', 's1')
  const plan = await talk('Plan the bed', '1. Dig\n2. Sow', 'never kept', { onlyReads: true })
  expect(plan.message).toContain('Hello Ana')

  const next = await talk('Go ahead', 'Dug.', 's1')
  expect(next.resume).toBe('s1')
  expect(next.message).toMatch(/User: Plan the bed\n\nAssistant: 1\. Dig\n2\. Sow\n.*\n\n---\n\nGo ahead$/s)
  expect(next.message).not.toContain('Hello Ana')

  await talk('Which beans?', 'Runner beans.', 'c1', { targetBackend: 'codex' })
  const back = await talk('Sow them', 'Sown.', 's1', { targetBackend: 'claude' })
  expect(back.resume).toBe('s1')
  expect(back.message).toMatch(/User: Which beans\?\n\nAssistant: Runner beans\.\n.*\n\n---\n\nSow them$/s)
  expect(back.message.length).toBeLessThan(500)
})

test('after the engine has lost its session, the next one hears the chat', async () => {
  const { main, chats, talk } = await roomAtWork()
  await talk('Hello Ana', 'Hello!', 's1')
  const onBackgroundStart = vi.fn()
  void chats.send('Thanks!', [], 'p', 't', { onBackgroundStart })
  const lost = await vi.waitUntil(() => main.turns.find(({ message }) => message === 'Thanks!'))
  lost.fail(SESSION_LOST)
  const next = await vi.waitUntil(() => main.turns[main.turns.indexOf(lost) + 1])
  expect(next.resume).toBeNull()
  expect(onBackgroundStart).toHaveBeenCalledOnce()
  expect(next.message).toMatch(/User: Hello Ana\n\nAssistant: Hello!\n.*\n\n---\n\nThanks!$/s)
})
