import { expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { NightModeStatus } from '../../types'
import { type ChatState, emptyChatState } from '../chat/model/chatState'
import { createAmbientSession } from './ambientSession'

function windowWithTwoChats() {
  const state = createStore<ChatState>(() => ({ ...emptyChatState, messagesByThread: { a: [], b: [] } }))
  const upsertThreadMessage = vi.fn().mockResolvedValue(null)
  const open = { projectId: 'p', threadId: 'a', projectPath: '/garden' }
  const clock = { time: 1 }
  const load = () =>
    createAmbientSession({
      bridge: { upsertThreadMessage },
      chats: { state },
      openChat: () => open,
      now: () => clock.time,
    })
  const session = load()
  const tell = (status: object, isStartedHere = true) =>
    session.syncAmbientCard(statusOf(status), isStartedHere)
  return { state, upsertThreadMessage, open, clock, load, session, tell }
}

const startedAt = '2026-01-01T10:00'
const statusOf = (status: object) =>
  ({ ok: true, state: 'listening', startedAt, ...status }) as NightModeStatus

test('a session keeps one card in its chat, writes it sparingly, and says each answer once', () => {
  const { state, upsertThreadMessage, open, clock, tell } = windowWithTwoChats()
  const shown = (threadId: string) =>
    state.getState().messagesByThread[threadId]!.map(({ text, ambientCard }) => text ?? ambientCard?.status)

  const lastLines = ['sow', 'the beans.', 'Then'].map((text, second) => ({
    text,
    at: `2026-01-01T10:00:0${second}`,
  }))
  tell({})
  open.threadId = 'b'
  tell({ ambient: { lastLines } })
  expect(state.getState().messagesByThread.a?.[0]?.ambientCard?.displayLines.map(({ text }) => text)).toEqual(
    ['sow the beans.', 'Then'],
  )
  expect(upsertThreadMessage).toHaveBeenCalledTimes(1)
  clock.time += 3000
  tell({ linesHeard: 4 })
  expect(upsertThreadMessage).toHaveBeenCalledTimes(1)
  open.threadId = 'a'
  tell({ linesHeard: 5 })
  expect(upsertThreadMessage).toHaveBeenCalledTimes(2)
  open.threadId = 'b'

  const ambient = {
    fast: { said: 'Noted.', saidAt: '2026-01-01T10:01' },
    deepSaid: { text: 'Old', at: '2025' },
  }
  tell({ ambient })
  tell({ ambient, state: 'idle' })
  tell({ state: 'starting', startedAt: null })
  tell({ startedAt: '2026-01-01T11:00' })
  expect([shown('a'), shown('b')]).toEqual([['ended', 'Noted.'], ['listening']])
})

test('a window in which nobody pressed start only follows the card of its chat, in the same messages', () => {
  const [first, second] = [windowWithTwoChats(), windowWithTwoChats()]
  const messagesIn = ({ state }: typeof first) => state.getState().messagesByThread.a!
  const ambient = { fast: { said: 'Noted.', saidAt: '2026-01-01T10:01' } }
  first.tell({})
  second.tell({ ambient }, false)
  expect([messagesIn(second), second.upsertThreadMessage.mock.calls]).toEqual([[], []])

  second.state.setState({ messagesByThread: { a: messagesIn(first) } })
  first.tell({ ambient })
  second.tell({ ambient }, false)
  expect(messagesIn(second).map(({ id }) => id)).toEqual(messagesIn(first).map(({ id }) => id))
  expect(messagesIn(second).at(-1)?.text).toBe('Noted.')
})

test("what was overheard goes with messages of the card's chat, for ten minutes after, and never a private one", () => {
  const { session, clock, tell } = windowWithTwoChats()
  const contextIn = (threadId: string) => session.contextFor({ projectId: 'p', threadId })
  const ambient = { lastLines: [{ at: '', text: 'Sow the beans.' }], ideas: [{ title: 'Beans' }] }
  tell({ ambient })
  expect(contextIn('a')).toMatch(
    /^\[Ambient mode context.*picked out: Beans\. Recently heard: "Sow the beans\."$/s,
  )
  expect(contextIn('b')).toBe('')
  tell({ state: 'idle' })
  clock.time += 600_000
  expect(contextIn('a')).toContain('session ended')
  clock.time += 1
  expect(contextIn('a')).toBe('')
  tell({ ambient, startedAt: '2026-01-01T11:00', privateMode: true })
  expect(contextIn('a')).toBe('')
})

test('after a restart a card no longer says that it listens, and learns what came of its own jobs', () => {
  const { state, upsertThreadMessage, load, tell } = windowWithTwoChats()
  const jobs = ['1', '2', '3'].map(id => ({ id, taskId: `G-${id}`, title: 'Sow', status: 'delegated' }))
  tell({ ambient: { jobs } })
  const done = { status: 'done', sessionAt: startedAt, projectPath: '/garden' }
  const jobUpdates = [{}, { taskId: 'G-9' }, { projectPath: '/farm' }].map((other, index) => ({
    ...jobs[index],
    ...done,
    ...other,
  }))
  load().updateEarlierCards(statusOf({ ambient: { jobUpdates } }))
  expect(upsertThreadMessage).toHaveBeenCalledTimes(1)
  load().updateEarlierCards(statusOf({ state: 'idle', startedAt: null, ambient: { jobUpdates } }))
  const [message] = state.getState().messagesByThread.a!
  expect(message?.ambientCard?.status).toBe('ended')
  expect(message?.ambientCard?.jobs.map(({ status }) => status)).toEqual(['done', 'delegated', 'delegated'])
  expect(upsertThreadMessage).toHaveBeenLastCalledWith('p', 'a', message)
})
