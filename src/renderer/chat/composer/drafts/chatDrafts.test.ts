import { expect, test } from 'vitest'
import type { Project } from '../../../../types'
import { chatDrafts, restoreChatDrafts } from './chatDrafts'

test('what is typed before a slow disk has given back the unsent words goes on behind them', async () => {
  const unsent = (text: string) => ({ text, attachments: [] })
  const kept: string[] = []
  const restored = restoreChatDrafts({
    bridge: {
      getWindowDraftOwner: async () => 'own',
      listChatDrafts: async () => [
        { key: 'window/own/garden:', unsent: unsent('Dear Maya,') },
        { key: 'studio-words', unsent: unsent('bouncy') },
      ],
      onChatDraft: () => () => {},
    },
    chats: {
      state: { getState: () => ({ contextByThread: {} }) } as never,
      keepDraft: ({ key, unsent }) => void kept.push(`${key} ${unsent?.text}`),
    },
    projects: { find: id => (id === 'garden' ? ({ id } as Project) : undefined) },
  })
  for (const key of ['garden:', 'studio-words']) chatDrafts.write(key, unsent('hello'))
  await restored
  expect(chatDrafts.read('garden:').text).toBe('Dear Maya,\nhello')
  expect(kept).toEqual(['window/own/garden: Dear Maya,\nhello', 'studio-words hello'])
})
