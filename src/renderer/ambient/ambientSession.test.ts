import { expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { NightModeStatus } from '../../types'
import { type ChatState, emptyChatState } from '../chat/model/chatState'
import { createAmbientSession } from './ambientSession'

test('a session keeps one card in its chat, writes it sparingly, and says each answer once', () => {
  const state = createStore<ChatState>(() => ({ ...emptyChatState, messagesByThread: { a: [], b: [] } }))
  const upsertThreadMessage = vi.fn().mockResolvedValue(null)
  const open = { projectId: 'p', threadId: 'a' }
  let time = 1
  const { syncAmbientCard } = createAmbientSession({
    bridge: { upsertThreadMessage },
    chats: { state },
    openChat: () => open,
    now: () => time,
  })
  const tell = (status: object) =>
    syncAmbientCard({
      ok: true,
      state: 'listening',
      startedAt: '2026-01-01T10:00',
      ...status,
    } as NightModeStatus)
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
  time += 3000
  tell({ linesHeard: 4 })
  expect(upsertThreadMessage).toHaveBeenCalledTimes(2)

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
