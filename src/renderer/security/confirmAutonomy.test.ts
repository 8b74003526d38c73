import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { confirmAutonomy } from './confirmAutonomy'

test('two wishes at once are asked about one after the other', async () => {
  let isOpen = false
  const bridge = {
    async createActionIntentTicket() {
      if (isOpen) return { ok: false as const, error: 'Action canceled.' }
      isOpen = true
      await pause(5)
      isOpen = false
      return { ok: true as const, ticket: 't' }
    },
  }
  const asks = ['ada', 'basil'].map(slug => confirmAutonomy(bridge, 'member-loop-run', { slug }))
  expect(await Promise.all(asks)).toMatchObject([{ ticket: 't' }, { ticket: 't' }])
})
