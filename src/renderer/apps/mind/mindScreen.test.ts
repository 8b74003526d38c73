import { expect, test } from 'vitest'
import { fakeBridge } from '../../../../test/support/fakeIpc'
import type { MindIdea, MindResult, NightModeStatus } from '../../../types'
import { createMindScreen } from './mindScreen'

const card = (id: string) => ({ id }) as MindIdea

async function openMind(ambient: NightModeStatus = { ok: true, state: 'idle' }) {
  const { bridge, tarquen, page, sent } = fakeBridge()
  const cards = [card('a'), card('b')]
  bridge.handle('mindList', () => ({ ok: true, cards }))
  bridge.handle('nightModeStatus', () => ambient)
  const screen = createMindScreen(tarquen)
  screen.open()
  await expect.poll(screen.state.getState).toMatchObject({ view: 'ready', ambient })
  sent.length = 0
  return { ...screen, ...screen.state, bridge, page, sent, cards }
}

test('an idea that comes back as a known card moves to the end; one that is overheard takes no selection', async () => {
  const { bridge, page, sent, cards, getState, setState, addMindIdea } = await openMind()
  bridge.handle('mindAdd', () => ({ ok: true, card: card('a') }))
  for (const idea of ['  ', ' A seed swap ']) {
    setState({ idea })
    await addMindIdea()
  }
  expect(sent).toEqual([['mind:add', { said: 'A seed swap' }]])
  expect(getState()).toMatchObject({ cards: [card('b'), card('a')], selectedId: 'a', idea: '' })
  cards.push(card('c'))
  bridge.push(page, 'onMindChanged')
  await expect.poll(getState).toMatchObject({ cards, selectedId: 'a' })
})

test('an answer that breaks off keeps its own words, and nothing else runs meanwhile', async () => {
  const { bridge, page, sent, getState, setState, askMindCard, voteMindCard } = await openMind()
  bridge.handle('mindAsk', ({ id, requestId }): MindResult => {
    for (const piece of [
      { requestId, text: 'Start ' },
      { requestId: 'other', text: 'never ' },
      { requestId, text: 'small' },
    ])
      bridge.push(page, 'onMindText', { id, ...piece })
    return { ok: false }
  })
  setState({ question: 'How?' })
  await Promise.all([askMindCard(), voteMindCard('keep')])
  expect(sent).toHaveLength(1)
  expect(getState()).toMatchObject({
    chats: { b: [{ text: 'How?' }, { role: 'assistant', text: 'Start small' }] },
    error: 'Olni could not answer. Ask again.',
  })
  await voteMindCard('keep')
  expect([getState().votes, getState().error]).toEqual([{}, 'Could not save your choice. Try again.'])
})

test('the next visit finds the half-typed idea, and the answer that was on its way', async () => {
  const { bridge, open, getState, setState, askMindCard } = await openMind()
  let answer!: (result: MindResult) => void
  const answered = new Promise<MindResult>(resolve => {
    answer = resolve
  })
  bridge.handle('mindAsk', () => answered)
  setState({ idea: 'What if', question: 'How?' })
  const asked = askMindCard()
  open()
  answer({ ok: true, answer: 'Start small' })
  await asked
  expect(getState()).toMatchObject({ idea: 'What if', chats: { b: [{}, { text: 'Start small' }] } })
  open()
  expect([getState().idea, getState().chats]).toEqual(['What if', {}])
})

test('private listening takes the place of ordinary listening, and the next press ends it', async () => {
  const { bridge, sent, toggleMindListening } = await openMind({ ok: true, state: 'listening' })
  bridge.handle('nightModeStop', () => ({ ok: true, state: 'idle' }) as const)
  bridge.handle(
    'nightModeStart',
    ({ privateMode }) => ({ ok: true, state: 'listening', privateMode }) as const,
  )
  await Promise.all([toggleMindListening({ privateMode: false }), toggleMindListening({})])
  await toggleMindListening({})
  expect(sent).toEqual([
    ['tarquen:night-mode-stop'],
    ['tarquen:night-mode-start', { privateMode: true }],
    ['tarquen:night-mode-stop'],
  ])
})
