import { expect, test } from 'vitest'
import type { Message } from '../../../types'
import { emptyChatState } from '../model/chatState'
import { engineFailureText } from '../model/engineFailureText'
import { messageTimeMs } from '../thread/message/messageTime'
import { buildChatActivity, type ChatActivityRow, collectHelperRows } from './chatActivity'

test('what needs the person comes first, and a chat at work is no recent one', () => {
  const recent = (threadId: string, status: string) =>
    ({ key: threadId, threadId, status }) as ChatActivityRow
  const waiting = { id: 'm', text: 'And then', attachments: [], options: {} }
  const replies = ['h1', 'h2', 'h3', 'h4'].map(id => ({ role: 'assistant', helpers: [{ id }] }) as Message)
  const state = {
    ...emptyChatState,
    runningThreads: new Set(['a']),
    queuedByThread: { a: [waiting, waiting] },
    messagesByThread: { a: replies, b: replies },
  }
  const activityItems = buildChatActivity({
    ...state,
    projects: [{ id: 'p', name: 'Vineyard' }],
    activeProjectId: 'p',
    backend: 'codex',
    engineLabel: String,
    recentActivity: [recent('a', 'done'), recent('b', 'done'), recent('c', 'needs')],
  })
  expect(activityItems.map(({ key }) => key)).toEqual(['c', 'running:a', 'queued:a', 'b'])
  expect(activityItems[2]).toMatchObject({ detail: 'Queued (2): And then', projectName: 'Vineyard' })
  const helpers = collectHelperRows({ ...state, activityItems, teamHubPanelThreadId: 'b' })
  expect(helpers.map(({ helper }) => helper.id)).toEqual(['h4', 'h3', 'h2'])
})

test.each([
  ['[stopped] Error: at x', undefined, 'Nuvro could not finish. Try again, or pick another model.'],
  ['Codex: \x1b[31m401', undefined, 'Codex could not finish. Sign in to Codex again in Settings, Local AI.'],
  ['[stopped] Out of\ncredits.', 'qv', 'Out of credits.'],
  ['Codex isn’t set up on this Mac.', undefined, 'Codex isn’t set up on this computer.'],
])('the failure %j is told plainly', (raw, label, sentence) => {
  expect(engineFailureText(raw, label)).toBe(sentence)
})

test.each([
  [{ createdAt: 1_700_000_000 }, 1.7e12],
  [{ createdAt: 0, at: 'soon', receipt: { created_at: '1970-01-01T00:00:01Z' } }, 1000],
  [{}, undefined],
])('the time of %j', (message, ms) => expect(messageTimeMs(message as Message)).toBe(ms))
