import { expect, test, vi } from 'vitest'
import type { Attachment } from '../../../types'
import { type Draft, emptyDraft } from './drafts/draftStore'
import { type ComposerNow, createSendMessage, type SendError } from './sendMessage'

// The marks of benchmarks look for their switch there.
vi.stubGlobal('window', {})

/** A composer with a text in it, and what the person gets to see of it. */
function composer(text: string, conversationKey = 'p:t') {
  const drafts = new Map<string, Draft>([[conversationKey, { text, attachments: [] }]])
  const send = vi.fn<ComposerNow['send']>().mockResolvedValue('')
  const readSkill = vi.fn(async (_path: string, name: string) =>
    name === 'tidy' ? { name, path: '/skills/tidy.md', content: 'Tidy up.' } : undefined,
  )
  const state: ComposerNow = {
    conversationKey,
    projectPath: '/garden',
    isLocked: false,
    engine: { backend: 'codex', codexModel: 'gpt-6-astra', claudeModel: 'claude-opus-5-5' },
    send,
    draftOf: conversation => ({
      read: () => drafts.get(conversation) ?? emptyDraft,
      write: draft => drafts.set(conversation, draft),
    }),
  }
  const shown: { error?: SendError; skillError?: string } = {}
  const press = createSendMessage({
    now: () => ({ ...state }),
    skills: { readSkill, resolveProjectPath: async () => '/found' },
    tell(action) {
      if (action.type === 'sendFailed') shown.skillError = action.message
    },
    beginFeedback: () => ({ moveTo: () => {}, finish: () => {} }),
    showError(error) {
      shown.error = error
    },
    forgetPreviews: () => {},
  })
  return { drafts, state, send, readSkill, shown, press }
}

test('a message takes its text along, and what is typed meanwhile stays', async () => {
  const { press, drafts, send, shown } = composer('  Hello ')
  send.mockRejectedValue(new Error('No room.'))
  const sent = press()
  expect(drafts.get('p:t')?.text).toBe('')
  drafts.set('p:t', { text: 'And', attachments: [] })
  await sent
  const target = { targetBackend: 'codex', targetCodexModel: 'gpt-6-astra', onTextDelta: expect.anything() }
  expect(send.mock.calls).toEqual([['Hello', [], target]])
  expect([drafts.get('p:t')?.text, shown.error]).toEqual(['And', { scope: 'p:t', message: 'No room.' }])
})

test('a chat that is still being read keeps its engine', async () => {
  const { press, send, state } = composer('Hello')
  state.engine = undefined
  await press()
  expect(send.mock.calls).toEqual([['Hello', [], { onTextDelta: expect.anything() }]])
})

test('a message that could not be sent returns into the chat that it began', async () => {
  const { press, drafts, send, shown } = composer('', 'p:')
  const attachments: Attachment[] = [
    { path: '/a.png', name: 'a.png', mimeType: 'image/png', sizeBytes: 1, source: 'file' },
  ]
  drafts.set('p:', { text: 'Hello', attachments })
  send.mockImplementation(async (_text, _attachments, { onConversationCreated }) => {
    onConversationCreated?.('p:new')
    throw new Error()
  })
  await press()
  expect([drafts.get('p:'), drafts.get('p:new')]).toEqual([emptyDraft, { text: 'Hello', attachments }])
  expect(shown.error).toEqual({ scope: 'p:new', message: 'Message could not be sent.' })
})

test('a skill goes to the engine, the typed words to the chat', async () => {
  const { press, send } = composer('/tidy the shed')
  await press()
  const [text, , { modelText }] = send.mock.calls[0]!
  expect(text).toBe('/tidy the shed')
  expect(modelText).toBe(
    [
      'The user explicitly invoked the tidy skill. Apply the following skill instructions to their request. Resolve supporting references relative to the source file: /skills/tidy.md',
      '<invoked_skill>\nTidy up.\n</invoked_skill>',
      'User request:\n/tidy the shed',
    ].join('\n\n'),
  )
})

test.each([
  ['/GOAL finish', 0],
  ['/notes.txt is odd', 0],
  ['/unknown word', 1],
])('%s goes out as typed', async (text, asked) => {
  const { press, send, readSkill } = composer(text)
  await press()
  expect(readSkill).toHaveBeenCalledTimes(asked)
  expect(send.mock.calls[0]![0]).toBe(text)
  expect(send.mock.calls[0]![2]).not.toHaveProperty('modelText')
})

test.each([
  ['chat', { conversationKey: 'p:other' }, 'Conversation changed. Send the skill again in this chat.'],
  ['project', { projectPath: '/house' }, 'Project changed. Send the skill again in this project.'],
])('another %s comes into view while the skill loads: nothing is sent', async (_, change, message) => {
  const { press, state, send, shown, drafts } = composer('/tidy')
  const sent = press()
  Object.assign(state, change)
  await sent
  expect(send).not.toHaveBeenCalled()
  expect([shown.skillError, drafts.get('p:t')?.text]).toEqual([message, '/tidy'])
})
