/**
 * Two windows at work on one chat, at random, while others write there too: the main process, a second copy of the
 * application, and a disk that is full now and then. More of it:
 *
 *     ROUNDS=5000 SEED=1 npx vitest run --project unit src/renderer/chat/model/manyWindows.test.ts
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeMain } from '../../../../test/page/fakeMain'
import { createRandom } from '../../../../test/support/random'
import type { Message } from '../../../types'
import { createChats } from './createChats'

const ROUNDS = Number(process.env.ROUNDS ?? 30)
const SEED = Number(process.env.SEED ?? 1)

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

async function playRound(seed: number): Promise<string[]> {
  const random = createRandom(seed)
  const main = createFakeMain()
  const written = new Set<string>()
  let isDiskFull = false
  const message = (id: string): Message => ({ id, role: 'user', text: id, createdAt: 1 })
  main.saved.set('t', {
    id: 't',
    projectId: 'p',
    title: 'Budget',
    createdAt: 1,
    updatedAt: 1,
    messages: [message('first')],
  })
  written.add('first')

  const windows = [1, 2].map(number => {
    const usual = main.openWindow(number)
    const { saveThread, upsertThreadMessage } = usual.bridge
    const onDisk =
      <Values extends unknown[], Answer>(write: (...values: Values) => Promise<Answer>) =>
      async (...values: Values) => {
        if (isDiskFull) throw new Error('ENOSPC: no space left on device, write')
        return write(...values)
      }
    const bridge: typeof usual.bridge = {
      ...usual.bridge,
      saveThread: onDisk(saveThread),
      upsertThreadMessage: onDisk(upsertThreadMessage),
      async generateVisualSummary() {
        await new Promise(resolve => setTimeout(resolve, random.below(4000)))
        return { ok: true }
      },
    }
    return { chats: createChats({ ...usual, bridge }), leave: undefined as (() => void) | undefined }
  })
  for (const { chats } of windows) {
    await chats.loadThreads('p')
    await chats.loadThreadIntoWindow('p', 't')
  }
  let lines = 0
  const newLine = () => `line ${++lines}.`

  const doings = {
    async show() {
      const window = random.pick(windows)
      window.leave?.()
      window.leave = random.below(3) > 0 ? window.chats.showThread('p', 't') : undefined
    },
    async add() {
      const line = newLine()
      written.add(line)
      const { chats } = random.pick(windows)
      await chats.editMessages('p', 't', known => [...known, message(line)]).catch(() => written.delete(line))
    },
    async ask() {
      const line = newLine()
      written.add(line)
      void random
        .pick(windows)
        .chats.send(line, [], 'p', 't')
        .catch(() => written.delete(line))
    },
    async answer() {
      const turn = main.turns.find(({ requestId }) =>
        windows.some(({ chats }) => chats.state.getState().requestIdByThread.t === requestId),
      )
      if (!turn) return
      const reply = newLine()
      written.add(reply)
      turn.say({ type: 'result', result: reply })
      turn.end()
    },
    async draw() {
      const { chats } = random.pick(windows)
      const drawn = random.pick(chats.state.getState().messagesByThread.t ?? [])
      if (drawn) void chats.requestVisualSummary('t', drawn.id)
    },
    async writeFromOutside() {
      const line = newLine()
      written.add(line)
      const chat = main.saved.get('t')!
      main.saved.set('t', { ...chat, messages: [...chat.messages, message(line)] })
    },
    async push() {
      const line = newLine()
      written.add(line)
      const update: Message = { ...message(line), role: 'assistant', meta: { kind: 'task_update' } }
      await main.openWindow(3).bridge.upsertThreadMessage('p', 't', update)
    },
    async fillDisk() {
      isDiskFull = !isDiskFull
    },
  }
  for (let step = 0; step < 30; step++) {
    const doing = random.weighted({
      show: 5,
      add: 4,
      ask: 5,
      answer: 6,
      draw: 2,
      writeFromOutside: 1,
      push: 2,
      fillDisk: 1,
    })
    await doings[doing]()
    await wait(random.pick([0, 0, 20, 300, 6000]))
  }
  isDiskFull = false
  for (let more = 0; more < 3; more++) await doings.answer().then(() => wait(50))
  for (const { leave } of windows) leave?.()
  await wait(60_000)
  const texts = (messages: readonly Message[] = []) => messages.map(({ text }) => text ?? '')
  const saved = texts(main.saved.get('t')?.messages)
  const faults: string[] = []
  for (const line of written) {
    const count = saved.filter(text => text.split('\n').includes(line)).length
    if (count !== 1) faults.push(`${line} is saved ${count} times`)
  }
  if (main.saved.get('t')?.title !== 'Budget') faults.push('the chat has lost its name')
  for (const { chats } of windows) {
    await chats.readThread('p', 't')
    if (texts(chats.state.getState().messagesByThread.t).join() !== saved.join())
      faults.push(`a window shows ${texts(chats.state.getState().messagesByThread.t)}, saved is ${saved}`)
    if (Object.keys(chats.state.getState().saveFailures).length > 0) faults.push('a save still fails')
    chats.close()
  }
  return faults.map(fault => `${seed}: ${fault}`)
}

test('whoever saves last loses nothing of the others', async () => {
  const faults: string[] = []
  for (let seed = SEED; seed < SEED + ROUNDS; seed++) faults.push(...(await playRound(seed)))
  expect(faults).toEqual([])
})
