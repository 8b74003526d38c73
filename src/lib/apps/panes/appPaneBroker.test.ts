import { randomUUID } from 'node:crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { PaneControl, PaneRequest } from '../../../types'
import type { AskPerson } from '../../security/engineQuestions'
import { createAppPaneBroker, type PaneCaller } from './appPaneBroker'

const pane = randomUUID()

function paneAtWork(editor?: number) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const askPerson = vi.fn<AskPerson>(async () => {})
  const broker = createAppPaneBroker({ ownerOf: () => editor })
  const asked: PaneRequest[] = []
  broker.bind({ id: 1, send: request => asked.push(request) }, { pane, threadId: 't' })
  async function reply(result: object, windowId = 1) {
    await vi.advanceTimersByTimeAsync(0)
    broker.reply(windowId, asked.at(-1)!.id, { ok: true, ...result })
  }
  const call = (args: object) => broker.call({ pane, ...args }, { threadId: 't', askPerson })
  return { broker, asked, reply, call, askPerson }
}

const engine = { threadId: 't', askPerson: async () => {} }

test.each<[string, object, PaneCaller, number | undefined, string]>([
  ['another chat', { action: 'read' }, { ...engine, threadId: 'u' }, undefined, 'no longer attached'],
  [
    'an engine without a chat',
    { action: 'read' },
    { ...engine, threadId: '' },
    undefined,
    'no longer attached',
  ],
  ['another window', { action: 'read' }, { windowId: 2 }, undefined, 'no longer attached'],
  ['a chat that another window edits', { action: 'read' }, engine, 2, 'edited in another window'],
  ['a fill without text', { action: 'fill', ref: 'a' }, engine, 1, 'Invalid'],
  ['too much text', { action: 'fill', ref: 'a', text: 'x'.repeat(10_001) }, engine, 1, 'Invalid'],
  ['a scroll sideways', { action: 'scroll', direction: 'left' }, engine, 1, 'Invalid'],
  ['the broker’s own action', { action: 'describe', ref: 'a' }, engine, 1, 'Invalid'],
])('%s never reaches the window', async (_, args, caller, editor, error) => {
  const { broker, asked } = paneAtWork(editor)
  expect((await broker.call({ pane, ...args }, caller)).error).toContain(error)
  expect(asked).toEqual([])
})

const control = (label: string, more: Partial<PaneControl> = {}) => ({
  ref: 'r-1',
  signature: label,
  control: { tag: 'button', label, ...more } as PaneControl,
})

test('a click goes to the very control that the person has allowed', async () => {
  const { asked, reply, call, askPerson } = paneAtWork()
  askPerson.mockRejectedValueOnce(new Error('The person said no.'))
  const [refused, allowed] = ['Yes', 'Keep going'].map(ref => call({ action: 'click', ref }))
  await reply({ ...control('Yes'), app: 'Garden', around: 'May we water one bed at night?' })
  expect(await refused).toEqual({ ok: false, error: 'The person said no.' })
  expect(askPerson.mock.calls).toEqual([
    [{ question: 'Press “Yes” in Garden?', words: 'May we water one bed at night?' }],
  ])
  await reply(control('Keep going'))
  await reply({ text: 'Clicked Keep going.' })
  expect((await allowed)?.ok).toBe(true)
  expect(asked.filter(({ action }) => action === 'click')).toMatchObject([
    { ref: 'r-1', signature: 'Keep going' },
  ])
})

test.each<[string, Partial<PaneControl>, boolean]>([
  ['Timers', { role: 'tab' }, false],
  ['Bed 7', { tag: 'a', href: 'http://app.localhost/' }, false],
  ['Find', { isSubmit: true, searchForm: true }, false],
  ['Note', { tag: 'textarea', isField: true }, false],
  ['Approve', { tag: 'a', href: 'https://garden.example/' }, true],
  ['Write', { tag: 'a', href: 'mailto:ada@garden.example' }, true],
  ['Yes', { tag: 'a', role: 'button', href: 'https://garden.example/' }, true],
  ['Night watering', { role: 'switch' }, true],
  ['Begin', {}, true],
])('an engine’s press of "%s" (%j) asks the person: %s', async (label, more, asks) => {
  const { reply, call, askPerson } = paneAtWork()
  const clicked = call({ action: 'click', ref: label })
  await reply(control(label, more))
  await reply({})
  expect((await clicked).ok).toBe(true)
  expect(askPerson).toHaveBeenCalledTimes(Number(asks))
})

test('the person’s own command is held back only where it would buy, send or delete', async () => {
  const { broker, reply } = paneAtWork()
  const press = (ref: string) => broker.call({ pane, action: 'click', ref }, { windowId: 1 })
  const [risky, plain] = ['Buy now', 'Save'].map(press)
  await reply(control('Buy now'))
  expect((await risky)?.error).toContain('Ask the person first.')
  await reply(control('Save'))
  await reply({})
  expect((await plain)?.ok).toBe(true)
})

test('no other window takes or answers a pane, and no call waits for ever', async () => {
  const { broker, reply, call } = paneAtWork()
  expect(broker.bind({ id: 2, send() {} }, { pane, threadId: 'u' })).toBe(false)
  const calls = [1, 2, 3].map(async () => (await call({ action: 'read' })).error)
  await reply({}, 2)
  await vi.advanceTimersByTimeAsync(6000)
  broker.unbind(1)
  expect(await Promise.all(calls)).toEqual([
    'The app did not respond. Read the pane again.',
    'The conversation changed. Open the app beside the current chat.',
    'This app pane is no longer attached to this chat.',
  ])
})
