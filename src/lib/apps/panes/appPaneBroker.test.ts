import { randomUUID } from 'node:crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { PaneControl, PaneRequest } from '../../../types'
import { createAppPaneBroker } from './appPaneBroker'

const pane = randomUUID()

function paneAtWork(editor?: number) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const broker = createAppPaneBroker({ ownerOf: () => editor })
  const asked: PaneRequest[] = []
  broker.bind({ id: 1, send: request => asked.push(request) }, { pane, threadId: 't' })
  async function reply(result: object, windowId = 1) {
    await vi.advanceTimersByTimeAsync(0)
    broker.reply(windowId, asked.at(-1)!.id, { ok: true, ...result })
  }
  return { broker, asked, reply }
}

test.each([
  ['another chat', { action: 'read' }, { threadId: 'u' }, undefined, 'no longer attached'],
  ['another window', { action: 'read' }, { windowId: 2 }, undefined, 'no longer attached'],
  ['a chat that another window edits', { action: 'read' }, {}, 2, 'edited in another window'],
  ['a fill without text', { action: 'fill', ref: 'a' }, {}, 1, 'Invalid'],
  ['too much text', { action: 'fill', ref: 'a', text: 'x'.repeat(10_001) }, {}, 1, 'Invalid'],
  ['a scroll sideways', { action: 'scroll', direction: 'left' }, {}, 1, 'Invalid'],
  ['the broker’s own action', { action: 'describe', ref: 'a' }, {}, 1, 'Invalid'],
])('%s never reaches the window', async (_, args, caller, editor, error) => {
  const { broker, asked } = paneAtWork(editor)
  expect((await broker.call({ pane, ...args }, caller)).error).toContain(error)
  expect(asked).toEqual([])
})

test('a click goes to the very control that the gate has seen', async () => {
  const { broker, asked, reply } = paneAtWork()
  const described = (label: string) => ({ ref: 'r-1', signature: label, control: { label } as PaneControl })
  const [risky, plain] = ['Buy now', 'Save'].map(ref => broker.call({ pane, action: 'click', ref }))
  await reply(described('Buy now'))
  expect((await risky)?.error).toContain('Ask the person first.')
  await reply(described('Save'))
  await reply({ text: 'Clicked Save.' })
  expect((await plain)?.ok).toBe(true)
  expect(asked.filter(({ action }) => action === 'click')).toMatchObject([{ ref: 'r-1', signature: 'Save' }])
})

test('no other window takes or answers a pane, and no call waits for ever', async () => {
  const { broker, reply } = paneAtWork()
  expect(broker.bind({ id: 2, send() {} }, { pane, threadId: 'u' })).toBe(false)
  const calls = [1, 2, 3].map(
    async () => (await broker.call({ pane, action: 'read' }, { threadId: '' })).error,
  )
  await reply({}, 2)
  await vi.advanceTimersByTimeAsync(6000)
  broker.unbind(1)
  expect(await Promise.all(calls)).toEqual([
    'The app did not respond. Read the pane again.',
    'The conversation changed. Open the app beside the current chat.',
    'This app pane is no longer attached to this chat.',
  ])
})
