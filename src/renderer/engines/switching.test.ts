import { expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import { createFakeMain } from '../../../test/page/fakeMain'
import type { CliReadiness, Project, Thread } from '../../types'
import type { EngineChoice } from '../chat/model'
import { createChats } from '../chat/model/createChats'
import { createEngines } from './createEngines'
import { createEngineSwitching } from './switching'

const DESK = 'desk_p_team_ada_l'
const readiness = {
  claude: { ok: true, status: 'ok' },
  codex: { ok: false, status: 'unknown' },
  devin: { ok: true, status: 'ok' },
  muse: { ok: false, status: 'missing', detail: 'Connect Muse with your API key.' },
} as CliReadiness

const savedChat = (id: string): Thread => ({
  id,
  projectId: 'p',
  title: 'Older chat',
  createdAt: 1,
  updatedAt: 1,
  backend: 'claude',
  sessionId: 's1',
  messages: [{ id: 'm1', role: 'user', text: 'Hello', createdAt: 1 }],
})

async function openWindow(own: Partial<Bridge> = {}) {
  const main = createFakeMain()
  main.saved.set('t', savedChat('t'))
  const usual = main.openWindow(1)
  const bridge = { ...usual.bridge, refreshLocalCli: vi.fn(async () => ({ ok: true })), ...own }
  const chats = createChats({ ...usual, bridge })
  onTestFinished(chats.close)
  await chats.loadThreads('p')
  const engines = createEngines({ bridge, page: usual.page })
  engines.state.setState({ readiness })
  const picks = createStore<Record<string, Partial<EngineChoice>>>(() => ({}))
  const active = () => ({ project: { id: 'p', path: '/garden' } as Project, threadId: 't' })
  const alert = vi.fn()
  return {
    ...createEngineSwitching({ bridge, chats, engines, picks, active, alert }),
    main,
    bridge,
    chats,
    engines,
    picks,
    alert,
  }
}

test('a chat that the window never read changes its engine with all its messages, and without the session', async () => {
  const { selectThreadEngine, main, bridge, engines, picks } = await openWindow()
  expect(selectThreadEngine('codex')).toBe(true)
  expect(bridge.refreshLocalCli, 'nobody knows yet whether Codex runs').toHaveBeenCalledOnce()
  expect(engines.state.getState().defaults.backend).toBe('codex')
  await expect.poll(() => picks.getState().t).toEqual({})
  expect(main.saved.get('t')).toMatchObject({
    ...savedChat('t'),
    backend: 'codex',
    sessionId: null,
    updatedAt: expect.any(Number),
  })
})

test('an engine that is not ready is refused in the chat, or in an alert where there is none', async () => {
  const { selectThreadEngine, main, chats, alert } = await openWindow()
  const notice =
    'Muse is not ready on this machine: Connect Muse with your API key. Use Nuvro 2 Pro or finish local setup in Settings.'
  expect([selectThreadEngine('muse'), selectThreadEngine('muse', { threadId: '' })]).toEqual([false, false])
  await expect
    .poll(() => chats.state.getState().messagesByThread.t?.map(({ text }) => text))
    .toEqual(['Hello', notice])
  expect(alert.mock.calls).toEqual([[notice]])
  expect(main.saved.get('t')).toEqual(savedChat('t'))
})

test('during a reply, the choice for a chat waits for its next message and that for a teammate is refused', async () => {
  const { selectThreadEngine, setMemberEngine, setMemberModel, main, chats, picks } = await openWindow()
  void chats.send('Go', [], 'p', DESK)
  await expect.poll(() => main.turns).toHaveLength(1)
  await expect(setMemberEngine('ada.l', 'devin')).rejects.toThrow('finish before changing engines.')
  await expect(setMemberModel('ada.l', 'swe-1.7')).rejects.toThrow('finish before changing models.')
  selectThreadEngine('devin', { threadId: DESK })
  main.turns[0]!.end()
  await expect.poll(() => chats.state.getState().runningThreads.size).toBe(0)
  expect([picks.getState()[DESK]?.backend, main.saved.get(DESK)?.backend]).toEqual(['devin', 'claude'])
})

test('a teammate gets an engine that can run, then one of its models', async () => {
  const { setMemberEngine, setMemberModel, main } = await openWindow()
  await expect(setMemberEngine('ada.l', 'home')).rejects.toThrow('Set up the Olni model on this Mac first.')
  await expect(setMemberEngine('ada.l', 'muse')).rejects.toThrow('That engine needs setup.')
  await setMemberEngine('ada.l', 'devin')
  await expect(setMemberModel('ada.l', 'gpt-5.5')).rejects.toThrow(
    'Choose a supported model for this provider.',
  )
  await setMemberModel('ada.l', 'swe-1.7')
  expect(main.saved.get(DESK)).toMatchObject({
    title: 'Working with ada.l',
    backend: 'devin',
    devinModel: 'swe-1.7',
    nuvroContext: { teamMember: 'ada.l', deskKey: DESK },
  })
  main.saved.get(DESK)!.backend = 'codex'
  await expect(setMemberModel('ada.l', 'swe-1.6')).rejects.toThrow('The engine changed while loading.')
})

test.each<[string, Partial<Bridge>]>([
  ["can't be read", { loadThread: () => Promise.reject(new Error('EIO')) }],
  ["can't be written", { saveThread: () => Promise.reject(new Error('ENOSPC')) }],
  ['is saved with its old engine', { saveThread: async () => savedChat(DESK) }],
])('a teammate whose chat %s keeps the engine', async (_, bridge) => {
  const { setMemberEngine, main, chats } = await openWindow(bridge)
  main.saved.set(DESK, savedChat(DESK))
  await expect(setMemberEngine('ada.l', 'devin')).rejects.toThrow(
    'The engine choice could not be saved. Try again.',
  )
  expect(main.saved.get(DESK)).toEqual(savedChat(DESK))
  expect(chats.state.getState().backendByThread[DESK]).not.toBe('devin')
})
