import { expect, test, vi } from 'vitest'
import { takeOverEarlierDrafts } from './earlierDrafts'

const text = 'Half a thought'
const words = JSON.stringify({ text, attachments: [] })
const copy = JSON.stringify({ draft: words, savedAt: 5 })

test.each([
  ['of a chat', 'tarquen.chatDraftCopy.v1:w1/tarquen.chatDraft.v1:p:t', copy, 'p:t', { text }],
  ['of a new chat', 'tarquen.chatDraftCopy.v1:w1/tarquen.chatDraft.v1:p:', copy, 'window/w1/p:', { text }],
  [
    'of a mail',
    'tarquen.chatDraftCopy.v1:w1/tarquen.chatDraft.v1:mail:x:a',
    copy,
    'window/w1/mail:x:a:',
    { text },
  ],
  [
    'for a member',
    'tarquen.ideaDraft.v1:project/p/mia/t_member_1',
    words,
    'p:t_member_1',
    { text, teamMember: 'mia' },
  ],
  ['that was held', 'tarquen.heldMessage.v1:m', words, 'held:m', { text: words }],
  ['in a file', 'tarquen:unsaved-edit:/a.txt', words, 'unsaved-edit:/a.txt', { text: words }],
])('words %s leave the storage of the browser once they are safe', async (_, name, stored, key, unsent) => {
  const items = new Map([
    [name, stored],
    ['tarquen.theme', 'dark'],
  ])
  const storage = {
    length: items.size,
    key: (index: number) => [...items.keys()][index] ?? null,
    getItem: (item: string) => items.get(item) ?? null,
    removeItem: (item: string) => items.delete(item),
  } as unknown as Storage
  const keep = vi.fn().mockRejectedValueOnce('full').mockResolvedValue(undefined)
  takeOverEarlierDrafts(storage, keep)
  await vi.waitFor(() => expect(keep).toHaveBeenCalled())
  expect(items.size).toBe(2)
  takeOverEarlierDrafts(storage, keep)
  await vi.waitFor(() => expect([...items.keys()]).toEqual(['tarquen.theme']))
  expect(keep).toHaveBeenLastCalledWith({ key, unsent: expect.objectContaining(unsent) })
})
