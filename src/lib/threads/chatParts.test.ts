import { expect, test, vi } from 'vitest'
import type { Thread } from '../../types'
import { createChatSender, receiveChat } from './chatParts'

const chat: Thread = {
  id: 't1',
  projectId: 'p1',
  title: 'Long',
  createdAt: 1,
  updatedAt: 1,
  messages: Array.from({ length: 9 }, (_, at) => ({
    id: `m${at}`,
    role: 'user',
    text: 'word '.repeat(50_000),
    createdAt: at,
  })),
}

test('a long chat arrives whole, a part at a time, also when the rest of it was lost', async () => {
  const sender = createChatSender()
  const finish = vi.fn()
  const parts: number[] = []
  const received = await receiveChat(async restId => {
    expect(finish).not.toHaveBeenCalled()
    const isLost = parts.length === 1
    const part = restId ? sender.goOn(isLost ? -1 : restId) : sender.begin(chat, finish)
    parts.push(part?.messages.length ?? 0)
    return part
  })
  expect(received).toEqual(chat)
  expect(parts).toEqual([3, 0, 3, 3, 3])
  expect(finish).toHaveBeenCalledOnce()
})
