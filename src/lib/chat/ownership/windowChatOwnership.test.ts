import { expect, test, vi } from 'vitest'
import type { Message, Thread } from '../../../types'
import { createWindowChatOwnership } from './windowChatOwnership'

const [ONE, TWO] = [1, 2]

const chat = (texts: string[], more: Partial<Thread> = {}): Thread => ({
  id: 't1',
  projectId: 'p1',
  title: 'Chat',
  createdAt: 1,
  updatedAt: 1,
  messages: texts.map(text => ({ id: text, role: 'user', text, createdAt: 1 })),
  ...more,
})

test('a chat has one editor; other windows see who holds it', () => {
  const changed = vi.fn()
  const ownership = createWindowChatOwnership({ changed })
  ownership.claim(ONE, 'r1', 't1')

  expect(ownership.state(ONE, 't1')).toEqual({
    threadId: 't1',
    active: true,
    owned: true,
    editable: true,
    ownerWindowId: ONE,
  })
  expect(ownership.state(TWO, 't1')).toMatchObject({ active: true, owned: false, editable: false })
  expect(() => ownership.claim(TWO, 'r2', 't1')).toThrow('open in another Nuvro window')
  expect(() => ownership.assertWrite(TWO, null, chat(['a']))).toThrow('open in another Nuvro window')
  expect(() => ownership.claim(ONE, 'r2', 't1')).toThrow('already has an active reply')
  expect(() => ownership.claim(ONE, 'r1', 't2')).toThrow('already active or invalid')
  expect([ownership.canAbort(ONE, 'r1'), ownership.canAbort(TWO, 'r1')]).toEqual([true, false])

  ownership.finish('r1')
  expect(ownership.state(TWO, 't1', 'r1')).toMatchObject({ active: false, editable: false })
  ownership.close(ONE)
  expect(ownership.state(TWO, 't1')).toMatchObject({ editable: true, ownerWindowId: null })
  expect(() => ownership.assertEditor(ONE, 't1')).toThrow('This Nuvro window has closed.')
  expect(changed.mock.calls).toEqual([['t1'], ['t1'], ['t1']])
  expect(ownership.state(TWO)).toMatchObject({ active: false, editable: true, ownerWindowId: null })
})

test('a window that leaves during a reply keeps the chat until its end, and its late save takes nothing back', () => {
  const ownership = createWindowChatOwnership()
  ownership.claim(ONE, 'r1', 't1')
  expect(ownership.release(ONE, 't1')).toBe(false)
  expect(ownership.editorOf('t1')).toBe(ONE)
  ownership.finish('r1')
  expect(ownership.isOpen('t1')).toBe(false)

  ownership.assertWrite(ONE, null, chat(['a']))
  expect(ownership.isOpen('t1')).toBe(false)
  ownership.resume(ONE, 't1')
  ownership.assertWrite(ONE, null, chat(['a']))
  expect(ownership.editorOf('t1')).toBe(ONE)
  expect(ownership.release(ONE, 't1')).toBe(true)
})

const card: Message = {
  id: 'x',
  role: 'assistant',
  createdAt: 2,
  meta: { kind: 'background_result' },
}

test.each<[string, Thread, Thread, boolean]>([
  ['what another window wrote', chat(['a', 'b']), chat(['a', 'c']), false],
  ['another engine', chat(['a'], { backend: 'codex' }), chat(['a', 'c']), false],
  ['nothing: the title is no content', chat(['a'], { title: 'New' }), chat(['a', 'c']), true],
  [
    'a card of the main process',
    chat(['a'], { messages: [...chat(['a']).messages, card] }),
    chat(['a', 'c']),
    true,
  ],
  ['the same that it saves itself', chat(['a', 'b']), chat(['a', 'b']), true],
  ['a chat that was emptied', chat([]), chat(['a', 'c']), true],
])('a window that missed %s', (_, stored, incoming, maySave) => {
  const ownership = createWindowChatOwnership()
  ownership.observe(ONE, chat(['a']))
  const save = () => ownership.assertWrite(ONE, stored, incoming)
  if (maySave) expect(save).not.toThrow()
  else expect(save).toThrow('This chat changed in another window.')

  ownership.observe(ONE, stored)
  expect(save, 'after loading it again').not.toThrow()
})

test('a window knows its copy again in another order of keys, and after a change that it asked for', () => {
  const ownership = createWindowChatOwnership()
  ownership.observe(ONE, chat(['a']))
  const reordered = chat([], { messages: [{ text: 'a', createdAt: 1, role: 'user', id: 'a' }] })
  const archived = { ...reordered, archivedAt: 5 }
  ownership.observeChange(ONE, reordered, archived)
  ownership.observeChange(TWO, reordered, archived)
  expect(() => ownership.assertWrite(TWO, archived, chat(['b']))).toThrow('changed in another window')
  expect(() => ownership.assertWrite(ONE, archived, chat(['a', 'b']))).not.toThrow()
})

test('a chat’s editor must know the latest copy, too: a second copy of the application may have written it', () => {
  const ownership = createWindowChatOwnership()
  ownership.assertWrite(ONE, null, chat(['a']))
  ownership.observe(ONE, chat(['a']))
  expect(() => ownership.assertWrite(ONE, chat(['a', 'x']), chat(['a', 'b']))).toThrow('changed in another')
})
