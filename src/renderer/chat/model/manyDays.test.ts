/**
 * Days of chats, played at random and broken off again and again. A kill leaves what was on the disk, a quit has
 * everything written. More of them:
 *
 *     DAYS=5000 SEED=1 npx vitest run --project unit src/renderer/chat/model/manyDays.test.ts
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeMain } from '../../../../test/page/fakeMain'
import { createRandom } from '../../../../test/support/random'
import { createChats } from './createChats'

const DAYS = Number(process.env.DAYS ?? 40)
const SEED = Number(process.env.SEED ?? 1)

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

interface Line {
  text: string
  chat: string
  reply?: string
}

async function playDay(seed: number, canKill: boolean): Promise<string[]> {
  const random = createRandom(seed)
  let main = createFakeMain()
  const lines: Line[] = []
  const deleted = new Set<string>()
  const faults: string[] = []
  const stopped = new Set<string>()

  async function open() {
    const chats = createChats(main.openWindow(1))
    await chats.loadThreads('p')
    for (const id of main.saved.keys()) await chats.loadThreadIntoWindow('p', id)
    return chats
  }
  let chats = await open()
  const isRunning = (id: string) => chats.state.getState().runningThreads.has(id)
  const openTurns = () =>
    main.turns.filter(turn => !stopped.has(turn.requestId) && !turn.stoppedBy && isRunning(turn.threadId))

  async function finishOne(): Promise<void> {
    const turn = openTurns().at(-1)
    if (!turn) return
    stopped.add(turn.requestId)
    const reply = `Answer to ${turn.message.replaceAll('\n', ' ')}.`
    turn.say({ type: 'result', result: reply })
    turn.end()
    await wait(50)
    for (const line of lines)
      if (line.chat === turn.threadId && turn.message.split('\n').includes(line.text)) line.reply = reply
  }

  const doings = {
    async say() {
      const chat = random.pick(['a', 'b', 'c'])
      if (deleted.has(chat)) return
      const text = `w${lines.length + 1}w`
      lines.push({ text, chat })
      void chats.send(text, [], 'p', chat, { isFromComposer: true }).catch(() => {})
      await wait(random.below(400))
    },
    async stream() {
      openTurns().at(-1)?.say({ type: 'text_delta', content: 'So it goes. ', index: 0 })
      await wait(random.below(600))
    },
    finish: finishOne,
    async sendNow() {
      void chats.sendQueuedNow(random.pick(['a', 'b', 'c']))
      await wait(random.below(400))
    },
    async remove() {
      const chat = random.pick(['a', 'b', 'c'])
      if (isRunning(chat) || !main.saved.has(chat)) return
      await main.openWindow(1).bridge.deleteThread('p', chat)
      chats.forget('p', chat)
      deleted.add(chat)
    },
    async reload() {
      chats.close()
      chats = await open()
      await wait(random.pick([100, 5000]))
    },
    async restart() {
      chats.close()
      if (!canKill) await main.quit()
      main = createFakeMain(main.kill())
      chats = await open()
      await wait(random.pick([100, 5000]))
    },
  }
  for (let step = 0; step < 40; step++)
    await doings[
      random.weighted({
        say: 8,
        stream: 6,
        finish: 7,
        sendNow: 1.5,
        remove: 0.5,
        reload: canKill ? 0 : 1.5,
        restart: 1.5,
      })
    ]()

  await doings.reload()
  await wait(20_000)
  for (let more = 0; more < 12; more++) await finishOne()
  const queued = chats.state.getState().queuedByThread
  for (const { text, chat, reply } of lines) {
    const messages = main.saved.get(chat)?.messages ?? []
    const asked = messages.filter(
      message => message.role === 'user' && message.text?.split('\n').includes(text),
    ).length
    const waits = (queued[chat] ?? []).filter(message => message.text.includes(text)).length
    if (deleted.has(chat)) continue
    if (asked > 1) faults.push('a message was sent twice')
    else if (asked === 1 && waits > 0) faults.push('a message that was sent waits to be sent again')
    else if (asked + waits === 0)
      faults.push(reply ? 'an answered message is gone' : 'a waiting message is gone')
    if (reply && asked > 0 && !messages.some(message => message.text?.includes(reply)))
      faults.push('an answer is gone or changed')
  }
  for (const chat of deleted) if (main.saved.has(chat)) faults.push('a deleted chat is back')
  if ([...main.saved.values()].some(({ messages }) => messages.some(({ pending }) => pending)))
    faults.push('a reply stays open')
  chats.close()
  return [...new Set(faults)]
}

test.each([
  ['reloads and quits', false],
  ['kills', true],
])('nothing is lost or doubled by %s', async (_, canKill) => {
  const found: Record<string, { days: number; firstSeed: number }> = {}
  for (let seed = SEED; seed < SEED + DAYS; seed++)
    for (const fault of await playDay(seed, canKill)) {
      found[fault] ??= { days: 0, firstSeed: seed }
      found[fault].days++
    }
  expect(found).toEqual({})
})
