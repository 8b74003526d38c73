import { expect, test } from 'vitest'
import type { ThreadSummary } from '../../types'
import { createListReceiver, createListSender } from './listChanges'

test('a list of thousands arrives whole, a part at a time', async () => {
  const list = Array.from(
    { length: 2500 },
    (_, index): ThreadSummary => ({
      id: `t${index}`,
      projectId: 'p',
      title: '',
      createdAt: 1,
      updatedAt: 9999 - index,
    }),
  )
  const changesOf = createListSender()
  const parts: number[] = []
  const readList = createListReceiver(async (_, since) => {
    const changes = await changesOf(async () => list, since)
    parts.push(changes.rows.length)
    return changes
  })
  expect(await readList('p')).toEqual(list)
  expect(parts).toEqual([1000, 1000, 500])
})
